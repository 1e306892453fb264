import { knownTag } from '@/renderer/common/markup'
import MarkdownIt, { type Token } from 'markdown-it'
import cjkFriendly from 'markdown-it-cjk-friendly'
import { emphasis } from './emphasis'
import { formulas } from './formulas'

const parser = new MarkdownIt('zero')
  .enable(['escape', 'backticks', 'emphasis'])
  .use(cjkFriendly)
  .use(formulas)
  .use(emphasis)

function withoutEmphasis(line: string): string {
  const tokens: Token[] = []
  parser.inline.parse(line, parser, {}, tokens)
  const kept = ({ type, content, markup, info, nesting }: Token) => {
    if (type === 'text') return content
    if (type === 'code_inline') return markup + content + markup
    if (type === 'formula') return markup + info
    return nesting ? '' : markup
  }
  return tokens.map(kept).join('')
}

/** Whether stars that may follow would end emphasis that began on the text's last line. */
export function isWithinEmphasis(text: string): boolean {
  const line = text.slice(text.lastIndexOf('\n') + 1)
  const words = withoutEmphasis(line)
  return ['x**', ' x*"'].some(end => withoutEmphasis(line + end) !== words + end)
}

/** Applied to each line. */
const others: [RegExp, string][] = [
  [/(?<!!)\[([^\]]*)\]\([^)]*[./#:][^)]*\)/g, '$1'],
  [/~~(.+?)~~/g, '$1'],
  [/_{2,}/g, ' '],
  [/^(?:\s*[-*]\s+|#+\s*|>\s+|-{3,}$)/, ''],
  [knownTag, ''],
  [/&(?:nbsp|e[mn]sp);/g, ' '],
]

function stripped(text: string): string {
  const lines = text
    .split('\n')
    .map(line => others.reduce((rest, [sign, kept]) => rest.replace(sign, kept), withoutEmphasis(line)))
  return lines.join('\n').replace(/\n\s*\n/g, '\n')
}

/** Removes the markdown from a piece of a text. `before`: what its first line begins with. */
export function withoutMarkdown(piece: string, before = ''): string {
  const known = stripped(before)
  const all = stripped(before + piece)
  return all.startsWith(known) ? all.slice(known.length) : stripped(piece)
}

/** Strips markdown syntax for text-to-speech. */
export const stripMarkdown = (text: string | undefined): string => stripped(text ?? '').trim()
