export interface Formula {
  /** The TeX without its delimiters; an environment is kept whole. */
  tex: string
  isDisplay: boolean
  /** Where the text goes on. */
  end: number
  /** The text ends within it. More text may still turn one between single dollar signs into a price or a variable. */
  isUnfinished?: boolean
}

const environment =
  /\\begin\{((?:equation|align(?:at|ed)?|gather(?:ed)?|split|array|[dr]?cases|(?:[pbBvV]|small)?matrix|CD)\*?)\}/y

/** What the text's end leaves of a formula that needs no delimiters. */
const isBeginning = (rest: string): boolean =>
  ['\\begin{', '\\ce{', '\\pu{'].some(opening => opening.startsWith(rest)) ||
  /^\\(?:begin\{[a-z]*\*?$|(?:ce|pu)\{)/i.test(rest)

/** Chemical formulas and units stand without delimiters, too. */
const chemistry = /\\(?:ce|pu)\{(?:[^{}]|\{(?:[^{}]|\{[^{}]*\})*\})*\}/y

/** A number with its unit, such as "2 小时$", or the beginning of one. */
const quantity = /^\d[\d.,]*\s*[/\u4e00-\u9fff]{1,6}(?:\$(?![\w\\({[|-])|$)/
/** A Chinese text behind a mere number, or a comma before the next sign: the dollar sign belongs to a price. */
const chinesePrice = /^\d[^{$=<>+*^_\\]*(?:[\u3005-\u9fff]|[\u3001-\u3004\uff00-\uffef]\$)/
/** The same with English words, unless the next sign closes them, or may do so soon: "$3 cm by 4 cm$ has". */
const englishPrice = /^\d(?![^$]{0,40}(?:(?<=[\w)])\$(?![\w\\({[|-])|$))[^{$=<>+*^_\\]*[a-z]{2,},? [a-z]{2,}/i

const isPrice = (text: string): boolean =>
  !quantity.test(text) && (chinesePrice.test(text) || englishPrice.test(text))

/**
 * The formula that begins at this place of a text, in any notation that models use. What is shown, spoken and put on a
 * slide all ask here. `isGrowing`: more text will follow, so what may become a formula is an unfinished one.
 */
export function formulaAt(text: string, at: number, isGrowing = false): Formula | undefined {
  const sign = text[at]
  if (sign !== '$' && sign !== '\\') return undefined
  const unfinished = (from: number, isDisplay: boolean): Formula | undefined =>
    isGrowing ? { tex: text.slice(from), isDisplay, end: text.length, isUnfinished: true } : undefined
  const until = (length: number, closing: string): Formula | undefined => {
    const isDisplay = closing !== '\\)'
    const from = at + length
    const end = text.indexOf(closing, from)
    if (end < 0) return unfinished(from, isDisplay)
    const tex = text.slice(from, end).trim()
    return tex ? { tex, isDisplay, end: end + closing.length } : undefined
  }
  if (text.startsWith('$$', at)) return until(2, '$$')
  if (text.startsWith('\\[', at)) return until(2, '\\]')
  if (text.startsWith('\\(', at)) return until(2, '\\)')
  if (sign === '$')
    return isGrowing && mayGoOn(text, at) ? unfinished(at + 1, false) : betweenDollars(text, at)
  chemistry.lastIndex = at
  const [tex] = chemistry.exec(text) ?? []
  if (tex) return { tex, isDisplay: false, end: at + tex.length }
  environment.lastIndex = at
  const [begin = '', name] = environment.exec(text) ?? []
  if (!begin) return isGrowing && isBeginning(text.slice(at)) ? unfinished(at, false) : undefined
  const body = until(begin.length, `\\end{${name}}`)
  return body && { ...body, tex: text.slice(at, body.end) }
}

/**
 * Up to the text's end. A formula in another notation shows that the sign began none. After "$5 to $" a digit may follow,
 * which makes it two prices.
 */
const openDollar = /\$(?:(?:[^$\\\n]|\\[^\n([])*\\?|\d[^$\\\n]*[\s/,~–-]\$)$/y

function mayGoOn(text: string, at: number): boolean {
  openDollar.lastIndex = at
  return openDollar.test(text) && !isPrice(text.slice(at + 1))
}

const dollars = /\$((?:[^$\\\n]|\\[^\n])+)\$(?!\d)/y

function betweenDollars(text: string, at: number): Formula | undefined {
  dollars.lastIndex = at
  const inside = dollars.exec(text)?.[1]
  if (!inside?.trim()) return undefined
  const end = at + inside.length + 2
  if (isPrice(text.slice(at + 1, end + 1))) return undefined
  // The second sign begins a formula of its own: "$PATH and $x$", "$5 ($x$ each)", "$5/$x$".
  if (/^(?:\S.*\s|\d.*[(|*,/-])$/.test(inside) && /[\w\\({[|-]/.test(text[end] ?? '')) return undefined
  // Or a cell of a spreadsheet: "=$A2*$B$1".
  if (!inside.includes('\\') && /^[A-Z]{1,2}\$?(?:\d|$)/.test(text.slice(end))) return undefined
  return { tex: inside.trim(), isDisplay: false, end }
}
