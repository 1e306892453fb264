import { cleanHtml } from '@/renderer/common/clean-html'
import { tex } from '@mdit/plugin-tex'
import MarkdownIt from 'markdown-it'
import cjkFriendly from 'markdown-it-cjk-friendly'
import { codeCard } from './code-card'
import { displayInParagraph } from './display-in-paragraph'
import { typeset } from './typeset'

/** For a chat: line breaks count, formulas are typeset, code stands in cards, and inline HTML is kept. */
const message = new MarkdownIt({ html: true, breaks: true })
message.use(cjkFriendly)
message.use(tex, { render: typeset, allowInlineWithSpace: true })
message.use(displayInParagraph)
message.renderer.rules['fence'] = (tokens, index) => {
  const { content, info } = tokens[index]!
  return codeCard(content, info.trim().split(/\s+/, 1)[0]!, message.utils.escapeHtml)
}

/** For the text that goes into a presentation: line breaks count there too, formulas and HTML stay text. */
const plain = new MarkdownIt({ breaks: true }).use(cjkFriendly)

const renderers = { message, plain }

/** Markdown as HTML that is safe to insert into an element of the class `markdown-body`. */
export function renderMarkdown(text: string, style: keyof typeof renderers = 'message'): string {
  return cleanHtml(renderers[style].render(text))
}

/** A top-level element with the text that it was made from. */
export interface MarkdownBlock {
  source: string
  html: string
}

/**
 * Renders a message that grows. Earlier blocks cannot change any more once another one has begun, so only what
 * follows the blocks that still match the text is rendered.
 */
export function renderGrowingMarkdown(text: string, previous: MarkdownBlock[]): MarkdownBlock[] {
  let kept = 0
  let start = 0
  while (kept < previous.length - 1 && text.startsWith(previous[kept]!.source, start)) {
    start += previous[kept]!.source.length
    kept++
  }
  return [...previous.slice(0, kept), ...renderBlocks(text.slice(start))]
}

function renderBlocks(text: string): MarkdownBlock[] {
  const env = {}
  const tokens = message.parse(text, env)
  const starts = tokens.flatMap(({ level, nesting }, index) => (level === 0 && nesting >= 0 ? [index] : []))
  const lines = text.split(/(?<=\n)/)
  return starts.map((start, index) => {
    const next = starts[index + 1] ?? tokens.length
    const firstLine = index === 0 ? 0 : tokens[start]!.map![0]
    const endLine = tokens[next]?.map?.[0]
    const source = lines.slice(firstLine, endLine).join('')
    const isUnfinished = tokens[start]!.type === 'math_block' && !source.trimEnd().endsWith('$$')
    const html = message.renderer.render(tokens.slice(start, next), message.options, { ...env, isUnfinished })
    return { source, html: cleanHtml(html) }
  })
}
