import { plainText } from '@/renderer/features/markdown/plain-text'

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

/** Said for a formula that has no short spoken form. */
const longFormula = '此式'

/** Replaces formulas, code, pictures and links by what a voice can read. */
export class SpeechFormulaFilter {
  /** `isGrowing`: more text will follow. */
  exec(text: string, isGrowing = false): string {
    const spoken = plainText(text, tex => this.speak(tex), isGrowing)
    return isGrowing ? spoken.trimEnd() : spoken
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
}
