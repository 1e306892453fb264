import { formulaAt } from '@/renderer/features/markdown/formula-at'

const commandWords: Record<string, string> = {
  times: '乘',
  div: '除以',
  plus: '加',
  minus: '减',
  eq: '等于',
  neq: '不等于',
  lt: '小于',
  gt: '大于',
  leq: '小于等于',
  geq: '大于等于',
  approx: '约等于',
  infty: '无穷',
  angle: '角度',
  ldots: '等',
  sin: 'sine ',
  cos: 'cosine ',
  arcsin: 'arc sine ',
  arccos: 'arc cosine ',
}
// Greek letters need no entry: only their backslash is left out.
const silentCommands =
  'mathrm|mathbf|mathcal|langle|rangle|text|left|right|mathinner|mathnormal|mathpunct|middle|vert'

/** Applied in this order. */
const spokenForms: [RegExp, string | ((all: string, name: string) => string)][] = [
  [/\\frac\{([^}]*)\}\{([^}]*)\}/g, '$2分之$1'],
  [/\\frac\s+(\w+)\s+(\w+)/g, '$2分之$1'],
  [new RegExp(`\\\\(${Object.keys(commandWords).join('|')})`, 'g'), (_all, name) => commandWords[name]!],
  [/([A-Z])\^T/g, '$1，T'],
  [/([A-Z])\^\{-1\}/g, '$1，负一'],
  [/\^(?:\{\s*\\circ\s*\}|\\circ)/g, '度'],
  [/\^(?:\{([^}]*)\}|(\w))/g, '的$1$2次方'],
  [/\\sqrt(?:\s*\{([^}]*)\}|\s+(\w))/g, '根号$1$2'],
  [/\\sqrt\[([^\]]*)\]\s*(?:\{([^}]*)\}|(\w))/g, '$2$3 的 $1 次方根'],
  [/\\(?:overrightarrow|vec)\{([^}]*)\}/g, '向量$1'],
  [/\\(?:bar|overline)\{([^}]*)\}/g, '$1拔'],
  [new RegExp(`\\\\(?:${silentCommands})`, 'g'), ''],
  [/[\\_]/g, ''],
  [/\|/g, '，'],
]

/** Keeps the synthesis busy while a formula is incomplete. */
function keepSocketAlive(): string {
  const pauses = '。！，？；：、'
  return pauses[Math.floor(Math.random() * pauses.length)]!
}

/** Said for a formula that has no short spoken form. */
const longFormula = '此式'

/** Other blocks. What the first group matches is read. */
const blocks = [
  /```[^]*?```|~~~[^]*?~~~/y,
  /`([^`\n]+)`/y,
  /!\[[^\]\n]*\]\([^)\n]*\)/y,
  /\[([^\]\n]*)\]\([^)\n]*[./#:][^)\n]*\)/y,
  /<\/?(?:br|su[bp])\s*\/?>/iy,
  // The line under a table's head.
  /\|(?:\s*:?-+:?\s*\|)+/y,
]
/** The same for marks that begin no block. Code without an end is code all the same. */
const singleMarks = [/(?:```|~~~)[^]*/y, /\\([^])/y, /(\$(?=\d)|!?\[|[!<|~])/y, /[^]/y]
const mark = /```|~~~|[`$\\<|]|!?\[|!$|~~?$/g
/** The beginning of a block that may end in the next piece. */
const unfinished =
  /^(?:!$|\|[\s:|-]*$|<\/?[a-z]{0,3}\s?\/?$|```|~~~|~~?$|(?:`|!?\[[^\]\n]{0,40}(?:\](?:\(|$)|$)).*$)/

function read(text: string, at: number, patterns: RegExp[]): { spoken: string; end: number } | undefined {
  for (const pattern of patterns) {
    pattern.lastIndex = at
    const found = pattern.exec(text)
    if (found) return { spoken: found[1] ?? '', end: pattern.lastIndex }
  }
  return undefined
}

/**
 * Replaces formulas, code, pictures and links by what a voice can read. The text comes in pieces; an incomplete block
 * waits.
 */
export class SpeechFormulaFilter {
  private pending = ''

  /** Returns what can be spoken now. At the end of the text this is all of it, without the marks of open blocks. */
  exec(piece: string, isEnd = false): string {
    const wasPending = this.pending !== ''
    const text = this.pending + piece
    let spoken = ''
    let at = 0
    this.pending = ''
    while (at < text.length) {
      mark.lastIndex = at
      const next = mark.exec(text)?.index ?? text.length
      spoken += text.slice(at, next)
      if (next === text.length) break
      const formula = formulaAt(text, next, !isEnd)
      const block = formula ? { spoken: this.speak(formula.tex), end: formula.end } : read(text, next, blocks)
      if (formula?.isUnfinished || (!block && !isEnd && unfinished.test(text.slice(next)))) {
        this.pending = text.slice(next)
        break
      }
      const part = block ?? read(text, next, singleMarks)!
      spoken += part.spoken
      at = part.end
    }
    // Between the cells of a table.
    return !spoken && wasPending && this.pending ? keepSocketAlive() : spoken.replaceAll('|', '，')
  }

  private speak(inside: string): string {
    const chemicalFormula = /^\\ce\{([^{}]{1,10})\}$/.exec(inside)?.[1]
    if (chemicalFormula) return chemicalFormula.replace(/[_^]/g, ' ')
    if (inside.length < 2) return inside
    if (inside.length <= 10) return this.transKatex(inside)
    if (inside.includes('begin{vmatrix}')) return '此行列式'
    return /begin\{[bp]matrix\}/.test(inside) ? '此矩阵' : longFormula
  }

  /** A short formula in Chinese words. */
  transKatex(inside: string): string {
    const spoken = spokenForms.reduce((text, [form, words]) => text.replace(form, words as string), inside)
    return spoken === inside ? longFormula : spoken
  }

  /** Forgets an incomplete block. */
  reset(): void {
    this.pending = ''
  }
}
