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

/** On one line. It ends with no operator and no comma, but maybe with the charge of an ion. */
const inlineTex = raw`(?<tex>(?!\s)(?:[^$\\\n\x60]|\\[^\n])+(?<![\s:,，：]|[^^][-+*/]))`
/** Between the signs of two amounts: half a pair of brackets, a number and then words, or plain words. */
const betweenAmounts = [
  raw`[^$(\[]*[)\]]|[^$]*[(\[][^$)\]]*\$`,
  raw`[\d.,]+(?:[，。,.;；:：]\s*(?:\p{Lo}|\p{L}{2})|\s*\p{L}{2,}[\s,]+\p{L}{2}|\s*\p{Lo}+。)`,
  raw`[\p{L}, ]*(?:\p{Lo}|\p{Ll}{2}) \$`,
].join('|')

/** No formula contains code. Chemical formulas, units and environments stand without delimiters, too. */
const notations: { pattern: RegExp; isDisplay: boolean; isUnfinished?: boolean }[] = [
  { pattern: /\$\$(?<tex>[^`]+?)\$\$/y, isDisplay: true },
  { pattern: /\\\[(?<tex>[^`]+?)\\\]/y, isDisplay: true },
  { pattern: new RegExp(raw`(?<tex>${environment}[^\x60]*?\\end\{\k<name>\})`, 'y'), isDisplay: true },
  { pattern: /\\\((?<tex>[^`]+?)\\\)/y, isDisplay: false },
  { pattern: /(?<tex>\\(?:ce|pu)\{(?:[^{}]|\{(?:[^{}]|\{[^{}]*\})*\})*\})/y, isDisplay: false },
  { pattern: new RegExp(raw`\$\s*(?=[^$\n]*\\[a-z])${inlineTex}\s*\$(?!\d)`, 'uy'), isDisplay: false },
  // Without a command, both dollar signs touch what is inside, or there is a space on either side.
  {
    pattern: new RegExp(
      raw`\$(?<space> ?)(?!${betweenAmounts})${inlineTex}\k<space>\$(?!\k<space>?\d)`,
      'uy',
    ),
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
