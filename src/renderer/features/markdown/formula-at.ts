export interface Formula {
  /** The TeX without its delimiters; an environment is kept whole. */
  tex: string
  isDisplay: boolean
  /** Where the text goes on. */
  end: number
  /** The text ends within it. */
  isUnfinished?: boolean
}

const { raw } = String

const environment = raw`\\begin\{(?<name>(?:equation|align(?:at|ed)?|gather(?:ed)?|split|array|[dr]?cases|(?:[pbBvV]|small)?matrix|CD)\*?)\}`

/** A command, an operator, or one token such as "2x", "5 cm" and "a, b". */
const looksLikeTex = raw`(?=[^$\n]*[\\^_*/\p{Sm}\p{Pd}]|(?:[^\s$\p{Lo}]|(?<=[\d,]) )+\s?\$)`
/** On one line and within a sentence. */
const inlineTex = raw`(?![\s/)\]},;:.，。、；：）])(?<tex>(?:[^$\\\n\x60.。！？]|\.(?!\s)|\\[^\n])+)(?<!\s)`
/** A digit makes it a price. A letter behind anything but another one or a bracket begins a formula of its own. */
const closesFormula = raw`(?![\d{])(?:(?!\w)|(?<=[\w)\]}]\$))`

/** No formula contains code. Chemical formulas, units and environments stand without delimiters, too. */
const notations: { pattern: RegExp; isDisplay: boolean; isUnfinished?: boolean }[] = [
  { pattern: /\$\$(?<tex>[^`]+?)\$\$/y, isDisplay: true },
  { pattern: /\\\[(?<tex>[^`]+?)\\\]/y, isDisplay: true },
  { pattern: new RegExp(raw`(?<tex>${environment}[^\x60]*?\\end\{\k<name>\})`, 'y'), isDisplay: true },
  { pattern: /\\\((?<tex>[^`]+?)\\\)/y, isDisplay: false },
  { pattern: /(?<tex>\\(?:ce|pu)\{(?:[^{}]|\{(?:[^{}]|\{[^{}]*\})*\})*\})/y, isDisplay: false },
  // Both dollar signs touch what is inside, or neither does.
  {
    pattern: new RegExp(raw`\$(?<space>\s?)${looksLikeTex}${inlineTex}\k<space>\$${closesFormula}`, 'uy'),
    isDisplay: false,
  },
]

/** What more text may end. Between single dollar signs only a command tells a formula from a price. */
const beginnings: typeof notations = [
  { pattern: /(?:\$\$|\\\[)(?<tex>[^`]*)$/y, isDisplay: true },
  { pattern: new RegExp(raw`(?<tex>${environment}[^\x60]*)$`, 'y'), isDisplay: true },
  { pattern: /\\\((?<tex>[^`]*)$/y, isDisplay: false },
  { pattern: /(?<tex>\\(?:[a-z]{0,5}|begin\{[a-z]*\*?|(?:ce|pu)\{[^`]*))$/y, isDisplay: false },
  { pattern: /\$(?=[^\\]*\\[a-z])(?<tex>(?:[^$\\\n`]|\\[^\n([])*\\?)$/iy, isDisplay: false },
].map(beginning => ({ ...beginning, isUnfinished: true }))

/**
 * The formula that begins at this place of a text, in any notation that models use. What is shown, spoken and put on a
 * slide all ask here. `isGrowing`: more text will follow, so what may become a formula is an unfinished one.
 */
export function formulaAt(text: string, at: number, isGrowing = false): Formula | undefined {
  if (text[at] !== '$' && text[at] !== '\\') return undefined
  for (const { pattern, ...kind } of isGrowing ? [...notations, ...beginnings] : notations) {
    pattern.lastIndex = at
    const tex = pattern.exec(text)?.groups!['tex']!.trim()
    if (tex || (tex === '' && kind.isUnfinished)) return { tex, ...kind, end: pattern.lastIndex }
  }
  return undefined
}
