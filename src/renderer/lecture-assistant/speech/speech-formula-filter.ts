import { plainText } from '@/renderer/features/markdown/plain-text'

const { raw } = String

const commandWords: Record<string, string> = {
  times: '乘',
  div: '除以',
  plus: '加',
  minus: '减',
  eq: '等于',
  neq: '不等于',
  ne: '不等于',
  lt: '小于',
  gt: '大于',
  leq: '小于等于',
  geq: '大于等于',
  le: '小于等于',
  ge: '大于等于',
  pm: '正负',
  cdot: '乘',
  in: '属于',
  cup: '并',
  cap: '交',
  perp: '垂直于',
  triangle: '三角形',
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

/** What a command applies to: a group, or the next sign. */
const argument = raw`\s*(?:\{([^}]*)\}|(\w))`

/** Applied in this order. */
const spokenForms: [RegExp, string | ((all: string, name: string) => string)][] = [
  [new RegExp(raw`\\[dt]?frac${argument}${argument}`, 'g'), '$3$4分之$1$2'],
  [
    new RegExp(raw`\\(${Object.keys(commandWords).join('|')})(?![a-z])`, 'g'),
    (_all, name) => commandWords[name]!,
  ],
  [/([A-Z])\^T/g, '$1，T'],
  [/([A-Z])\^\{-1\}/g, '$1，负一'],
  [/\^(?:\{\s*\\circ\s*\}|\\circ)/g, '度'],
  [/\^(?:\{([^}]*)\}|(\w))/g, '的$1$2次方'],
  [new RegExp(raw`\\sqrt${argument}`, 'g'), '根号$1$2'],
  [new RegExp(raw`\\sqrt\[([^\]]*)\]${argument}`, 'g'), '$2$3 的 $1 次方根'],
  [new RegExp(raw`\\(?:overrightarrow|vec)${argument}`, 'g'), '向量$1$2'],
  [new RegExp(raw`\\(?:bar|overline)${argument}`, 'g'), '$1$2拔'],
  [new RegExp(`\\\\(?:${silentCommands})`, 'g'), ''],
  [/[\\_]/g, ''],
  [/\|/g, '，'],
]

/** Said for a formula that has no short spoken form. */
const longFormula = '此式'

/** Replaces formulas, code, pictures and links by what a voice can read. */
export class SpeechFormulaFilter {
  /** `isGrowing`: more text will follow. */
  exec(text: string, isGrowing = false): string {
    return plainText(text, tex => this.speak(tex), isGrowing)
  }

  private speak(inside: string): string {
    const chemicalFormula = /^\\ce\{([^{}]{1,10})\}$/.exec(inside)?.[1]
    if (chemicalFormula) return chemicalFormula.replace(/[_^]/g, ' ')
    // A number, names of points, or words.
    if (/^(?:.?|[\p{L}\d., ]+)$/u.test(inside)) return inside
    if (inside.length <= 10) return this.transKatex(inside)
    if (inside.includes('begin{vmatrix}')) return '此行列式'
    return /begin\{[bp]matrix\}/.test(inside) ? '此矩阵' : longFormula
  }

  /** A short formula in Chinese words. */
  transKatex(inside: string): string {
    const spoken = spokenForms.reduce((text, [form, words]) => text.replace(form, words as string), inside)
    return spoken === inside ? longFormula : spoken
  }
}
