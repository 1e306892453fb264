import { tagAt } from '@/renderer/common/markup'
import type { MarkdownIt, StateBlock } from 'markdown-it'

/** What follows the brackets of "[Cu(NH3)4](OH)2" and "[H+](mol/L)", which are no link. */
const noAddress = /\((?!\/)[^).#:]*\)/y

/** Signs that would be markup elsewhere stay as they are: "a<b and c>d", "List<String>", "2*3*4". */
export function plainSigns(markdown: MarkdownIt): void {
  markdown.inline.ruler.before('html_inline', 'less_than', (state, silent) => {
    const { src, pos, env } = state
    if (src[pos] !== '<' || /[!?]/.test(src[pos + 1] ?? '')) return false
    const isGrowing = env?.['isGrowing'] === true
    if (tagAt(src, pos, isGrowing)) return false
    // What may become a tag is not shown yet.
    const [begun = ''] = (isGrowing && /^<\/?[a-z]*$/i.exec(src.slice(pos))) || []
    if (!silent && !begun) state.pending += '<'
    state.pos += begun.length || 1
    return true
  })

  markdown.inline.ruler.before('link', 'brackets', (state, silent) => {
    if (state.src[state.pos] !== '[') return false
    noAddress.lastIndex = markdown.helpers.parseLinkLabel(state, state.pos, true) + 1
    if (!noAddress.lastIndex || !noAddress.test(state.src)) return false
    if (!silent) state.pending += '['
    state.pos++
    return true
  })

  // A list that leaves numbers out names answers or questions by them.
  markdown.core.ruler.after('block', 'item_numbers', ({ tokens }) => {
    const lists: number[] = []
    for (const token of tokens) {
      if (token.type === 'ordered_list_open') lists.push(Number(token.attrGet('start') ?? 1))
      else if (token.type === 'ordered_list_close') lists.pop()
      else if (token.type === 'list_item_open' && token.info) {
        const next = lists.pop()!
        const number = Math.max(next, Number(token.info))
        if (number > next) token.attrSet('value', token.info)
        lists.push(number + 1)
      }
    }
  })

  exceptIf(markdown, 'html_block', beginsWithText, ['paragraph', 'reference', 'blockquote'])
  // A footnote or "[æ]: cat" would vanish as the address of a link.
  exceptIf(
    markdown,
    'reference',
    ({ src, bMarks, tShift }, line) =>
      !/^\[[^^][^\]]*\]:\s*<?https?:/.test(src.slice(bMarks[line]! + tShift[line]!)),
  )

  // Underlined spaces are a blank to fill in, of which HTML would leave one.
  markdown.renderer.rules['text'] = (tokens, index) => {
    const { content } = tokens[index]!
    const isBlank = /^ +$/.test(content) && tokens[index - 1]?.content === '<u>'
    return isBlank ? '&nbsp;'.repeat(content.length) : markdown.utils.escapeHtml(content)
  }
}

/** Lets a rule for blocks pass over some lines. `alt`: the blocks that it ends. */
function exceptIf(
  { block: { ruler } }: MarkdownIt,
  name: string,
  isException: (state: StateBlock, line: number) => boolean,
  alt: string[] = [],
): void {
  const rules = ruler.getRules('')
  ruler.disable(name)
  const others = new Set(ruler.getRules(''))
  ruler.enable(name)
  const rule = rules.find(one => !others.has(one))!
  ruler.at(name, (state, line, ...rest) => !isException(state, line) && rule(state, line, ...rest), { alt })
}

/** Alone on their line, these may have their other half in another paragraph. */
const wrapper = /^<\/?(?:blockquote|center|details|div|[ou]l|p|section|table)(?:\s[^<>]*)?>\s*?(?:\n|$|<)/i

/** Whether the line begins with a complete pair of angle brackets that is no tag. */
function beginsWithText({ src, bMarks, tShift, env, level }: StateBlock, line: number): boolean {
  const start = bMarks[line]! + tShift[line]!
  if (!/^<\/?[a-z][^<>]*>/i.test(src.slice(start, start + 1000))) return false
  const [paragraph = '', ...others] = src.slice(start).split(/\n\s*\n/, 2)
  if (level === 0 && wrapper.test(paragraph)) return false
  return !tagAt(paragraph, 0, env?.['isGrowing'] === true && others.length === 0)
}
