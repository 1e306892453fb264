import type { MarkdownIt } from 'markdown-it'
import { typeset } from './typeset'

/** The formula plug-in takes `$$…$$` only at the start of a line; this adds it within a paragraph. */
export function displayInParagraph(markdown: MarkdownIt): void {
  markdown.inline.ruler.before('math_inline_dollar', 'math_display', (state, silent) => {
    if (!state.src.startsWith('$$', state.pos)) return false
    const end = state.src.indexOf('$$', state.pos + 3)
    if (end < 0) return false
    if (!silent) state.push('math_display', 'math', 0).content = state.src.slice(state.pos + 2, end)
    state.pos = end + 2
    return true
  })
  markdown.renderer.rules['math_display'] = (tokens, index) => typeset(tokens[index]!.content, true)
}
