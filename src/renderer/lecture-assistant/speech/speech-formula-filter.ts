import { removeZeroWidth, type SpeechBlock } from '@/renderer/features/companion/speech-blocks'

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
  'mathbf|mathcal|langle|rangle|text|left|right|mathinner|mathnormal|mathpunct|middle|vert'

/** Applied in this order. */
const spokenForms: [RegExp, string | ((all: string, name: string) => string)][] = [
  [/\\frac\{([^}]*)\}\{([^}]*)\}/g, '$2分之$1'],
  [/\\frac\s+(\w+)\s+(\w+)/g, '$2分之$1'],
  [new RegExp(`\\\\(${Object.keys(commandWords).join('|')})`, 'g'), (_all, name) => commandWords[name]!],
  [/([A-Z])\^T/g, '$1，T'],
  [/([A-Z])\^\{-1\}/g, '$1，负一'],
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

/** Replaces one kind of block by what a voice can read. The text comes in pieces; an incomplete block waits. */
export class SpeechFormulaFilter {
  private pending = ''

  constructor(private readonly block: SpeechBlock) {}

  /** Returns what can be spoken now. */
  exec(piece: string): string {
    const { end } = this.block
    if (!this.pending) return this.release(this.filter(piece))
    const text = this.pending + piece
    if (!piece) return this.release(text)
    if (piece.includes(end)) return this.release(this.filter(text))
    this.pending = text
    return keepSocketAlive()
  }

  private release(text: string): string {
    const isIncomplete = text.includes(this.block.start)
    this.pending = isIncomplete ? text : ''
    return isIncomplete ? '' : text
  }

  filter(text: string): string {
    const { reg, txt, escapte } = this.block
    return text.replace(reg, (_block, inside) => (escapte ? this.speak(removeZeroWidth(inside)) : txt))
  }

  private speak(inside: string): string {
    if (inside.length < 2) return inside
    if (inside.length <= 10) return this.transKatex(inside)
    if (inside.includes('begin{vmatrix}')) return '此行列式'
    return /begin\{[bp]matrix\}/.test(inside) ? '此矩阵' : this.block.txt
  }

  /** A short formula in Chinese words. */
  transKatex(inside: string): string {
    const spoken = spokenForms.reduce((text, [form, words]) => text.replace(form, words as string), inside)
    return spoken === inside ? this.block.txt : spoken
  }

  /** Forgets an incomplete block. */
  reset(): void {
    this.pending = ''
  }
}
