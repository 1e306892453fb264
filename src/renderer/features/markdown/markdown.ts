import { cleanHtml } from '@/renderer/common/clean-html'
import MarkdownIt, { type Token } from 'markdown-it'
import cjkFriendly from 'markdown-it-cjk-friendly'
import { codeCard } from './code-card'
import { emphasis } from './emphasis'
import type { Formula } from './formula-at'
import { formulas } from './formulas'
import { plainSigns } from './plain-signs'
import { inEnvironment, typeset } from './typeset'

/** For a chat: line breaks count, formulas are typeset, code stands in cards, and inline HTML is kept. */
const message = new MarkdownIt({ html: true, breaks: true })
message.use(cjkFriendly)
message.use(emphasis)
message.use(formulas)
message.use(plainSigns)
const formulaOf = (token?: Token) => token?.meta?.['formula'] as Formula | undefined
message.renderer.rules['formula'] = (tokens, index) =>
  typeset(formulaOf(tokens[index])!, tokens[index]!.info, message.utils.escapeHtml)
// A display formula stands on lines of its own already.
message.renderer.rules['softbreak'] = (tokens, index) =>
  formulaOf(tokens[index - 1])?.isDisplay ? '\n' : '<br>\n'
message.renderer.rules['fence'] = (tokens, index) => {
  const { content, info } = tokens[index]!
  return codeCard(content, info.trim().split(/\s+/, 1)[0]!, message.utils.escapeHtml)
}

/** `isGrowing`: more text will follow. */
export const parseMessage = (text: string, isGrowing = false): Token[] => message.parse(text, { isGrowing })

/** Whether a mark that was put around a text's words shows, and changes no formula, price, tag, code or emphasis. */
export function showsMark(text: string, marked: string, openingTag: string): boolean {
  const marksIn = (source: string) =>
    parseMessage(source, true)
      .flatMap(({ children }) => children ?? [])
      .filter(({ type, nesting }) => nesting || type === 'formula' || type === 'html_inline')
      .map(({ type, content }) => `${content || type}\n`)
      .join('')
  const found = marksIn(marked)
  const others = found.replace(`${openingTag}\n</span>\n`, '')
  return others !== found && others === marksIn(text)
}

/** For the text that goes into a presentation: formulas are pictures there, and HTML stays text if Markdown can do without. */
const slide = new MarkdownIt({ html: true, breaks: true })
  .use(cjkFriendly)
  .use(emphasis)
  .use(formulas)
  .use(plainSigns)
  .disable('html_block')
slide.renderer.rules['formula'] = (tokens, index) => {
  const { markup, attrs, info } = tokens[index]!
  const formula = attrs
    ? `<img${slide.renderer.renderAttrs(tokens[index]!)}>`
    : slide.utils.escapeHtml(markup)
  return formula + info
}
slide.renderer.rules['html_inline'] = (tokens, index) => {
  const { content } = tokens[index]!
  return /^<(?:br\s*\/?|\/?(?:su[bp]|u))>$/i.test(content) ? content : slide.utils.escapeHtml(content)
}

/** `draw` returns the address of each formula's picture. One that cannot be drawn stays as text. */
export async function renderForSlide(
  text: string,
  draw: (formulas: string[]) => Promise<(string | undefined)[]>,
): Promise<string> {
  const tokens = slide.parse(text, {})
  const found = tokens.flatMap(({ children }) => children ?? []).filter(({ type }) => type === 'formula')
  const addresses = await draw(
    found.map(token => {
      const { tex, isDisplay } = formulaOf(token)!
      return isDisplay ? inEnvironment(tex) : tex
    }),
  )
  found.forEach((token, index) => addresses[index] && token.attrSet('src', addresses[index]))
  return cleanHtml(slide.renderer.render(tokens, slide.options, {}))
}

/** A top-level element with the text that it was made from. Its HTML is safe in an element of the class `markdown-body`. */
export interface MarkdownBlock {
  source: string
  html: string
}

/**
 * Renders a message that grows. Its last two blocks may still change, as "3" is a paragraph and "3. c" an item of the list
 * before it. So only what follows the others, as far as they match the text, is rendered.
 */
export function renderGrowingMarkdown(
  text: string,
  previous: MarkdownBlock[],
  isGrowing = false,
): MarkdownBlock[] {
  let kept = 0
  let start = 0
  while (kept < previous.length - 2 && text.startsWith(previous[kept]!.source, start)) {
    start += previous[kept]!.source.length
    kept++
  }
  return [...previous.slice(0, kept), ...renderBlocks(text.slice(start), { isGrowing })]
}

function renderBlocks(text: string, env: { isGrowing: boolean }): MarkdownBlock[] {
  const tokens = message.parse(text, env)
  const starts = tokens.flatMap(({ level, nesting }, index) => (level === 0 && nesting >= 0 ? [index] : []))
  const lines = text.split(/(?<=\n|\r(?!\n))/)
  return starts.map((start, index) => {
    const next = starts[index + 1] ?? tokens.length
    const firstLine = index === 0 ? 0 : tokens[start]!.map![0]
    const endLine = tokens[next]?.map?.[0]
    const source = lines.slice(firstLine, endLine).join('')
    const html = message.renderer.render(tokens.slice(start, next), message.options, env)
    return { source, html: cleanHtml(html) }
  })
}
