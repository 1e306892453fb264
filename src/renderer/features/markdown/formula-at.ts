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

/** A command or an operator. */
const operator = raw`[^$\n]*(?:[\\^_*/\p{Sm}\p{Pd}]| : )`
/** Also without one: no two words in a row, and Chinese only as in "5元" and "x 轴". */
const short = raw`[\w.,]+ ?\p{Lo}{1,6}\$|(?![^$\n]*\p{L}{2}[\s,;:]+\p{L}{2})[^$\n\p{Lo}]+\$`
/** On one line and within a sentence. */
const inlineTex = raw`(?!\.(?!\d)|[\s/)\]},;:，。、；：）])(?<tex>(?:[^$\\\n\x60.。！？]|\.(?!\s+\p{Lu})|。(?=\$)|\\[^\n])+)(?<!\s)`
/** A digit makes it a price. What may begin a formula of its own does so, unless this one can end here. */
const closesFormula = raw`(?![\d{])(?:(?![\w\\(\[|-])|(?<=[\w)\]}|%°!]\$))`

/** No formula contains code. Chemical formulas, units and environments stand without delimiters, too. */
const notations: { pattern: RegExp; isDisplay: boolean; isUnfinished?: boolean }[] = [
  { pattern: /\$\$(?<tex>[^`]+?)\$\$/y, isDisplay: true },
  { pattern: /\\\[(?<tex>[^`]+?)\\\]/y, isDisplay: true },
  { pattern: new RegExp(raw`(?<tex>${environment}[^\x60]*?\\end\{\k<name>\})`, 'y'), isDisplay: true },
  { pattern: /\\\((?<tex>[^`]+?)\\\)/y, isDisplay: false },
  { pattern: /(?<tex>\\(?:ce|pu)\{(?:[^{}]|\{(?:[^{}]|\{[^{}]*\})*\})*\})/y, isDisplay: false },
  // Both dollar signs touch what is inside, or neither does, unless there is a command.
  {
    pattern: new RegExp(raw`\$(?=${operator}|${short})${inlineTex}\$${closesFormula}`, 'uy'),
    isDisplay: false,
  },
  {
    pattern: new RegExp(raw`\$\s(?=${operator}|[^\s\p{Lo}]+\s\$)${inlineTex}\s\$${closesFormula}`, 'uy'),
    isDisplay: false,
  },
  {
    pattern: new RegExp(raw`\$\s*(?=[^$\n]*\\[a-z])${inlineTex}\s*\$${closesFormula}`, 'uy'),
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
