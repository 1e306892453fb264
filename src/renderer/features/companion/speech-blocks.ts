/** What a voice does not read as it is written. `start` and `end` tell a block that is still incomplete. */
export interface SpeechBlock {
  start: string
  end: string
  /** A whole block. Its first group is the inside, if that is spoken. */
  reg: RegExp
  /** What is read instead. */
  txt: string
  /** Read the inside if it is short enough. `txt` is for the others. */
  escapte?: boolean
}

/** Code, pictures, links, and formulas in their four notations. */
export const speechBlocks = {
  code: { start: '```', end: '```', reg: /```[^`]+```/g, txt: '' },
  bracket: { start: '\\[', end: '\\]', reg: /\\\[\s*([^]*?)\s*\\\]/g, txt: '此式', escapte: true },
  display: { start: '$$', end: '$$', reg: /\s*\$\$\s*([^]*?)\s*\$\$\s*/g, txt: '此式', escapte: true },
  parenthesis: { start: '\\(', end: '\\)', reg: /\\\(\s*([^]*?)\s*\\\)/g, txt: '此式', escapte: true },
  inline: { start: '$', end: '$', reg: /\$\s*([^]*?)\s*\$/g, txt: '此式', escapte: true },
  image: { start: '![', end: ')', reg: /!\[[^]*?\]\([^]*?\)/g, txt: '' },
  // Replaced only when it is complete: the bracketed text before it has been read by then.
  link: { start: ')[', end: ')', reg: /\]\(https?:\/\/[^)]+\)/g, txt: ']' },
} satisfies Record<string, SpeechBlock>

const { code, bracket, display, parenthesis, inline } = speechBlocks

export const hasFormulaOrCode = (text: string): boolean =>
  [code, bracket, display, parenthesis, inline].some(({ reg }) => text.search(reg) >= 0)

/** Models put them into their replies. They are invisible, but count as characters. */
export const removeZeroWidth = (text: string): string => text.replace(/[\u200B-\u200F\uFEFF]/g, '')
