import { productSign, tagAt } from '@/renderer/common/markup'
import type { MarkdownIt, StateBlock } from 'markdown-it'

const product = new RegExp(productSign, 'uy')

/** Signs that would be markup elsewhere stay as they are: "a<b and c>d", "List<String>", "2*3*4". */
export function plainSigns(markdown: MarkdownIt): void {
  markdown.inline.ruler.before('html_inline', 'less_than', (state, silent) => {
    const { src, pos, env } = state
    if (src[pos] !== '<' || /[!?]/.test(src[pos + 1] ?? '')) return false
    if (tagAt(src, pos, env?.['isGrowing'] === true)) return false
    if (!silent) state.pending += '<'
    state.pos++
    return true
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

  const State = markdown.inline.State
  markdown.inline.State = class extends State {
    override scanDelims(start: number, canSplitWord: boolean) {
      const found = super.scanDelims(start, canSplitWord)
      product.lastIndex = start
      return product.test(this.src) ? { ...found, can_open: false, can_close: false } : found
    }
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

/** Whether the line begins with a complete pair of angle brackets that is no tag. */
function beginsWithText({ src, bMarks, tShift, env }: StateBlock, line: number): boolean {
  const start = bMarks[line]! + tShift[line]!
  if (!/^<\/?[a-z][^<>]*>/i.test(src.slice(start, start + 1000))) return false
  const [paragraph = '', ...others] = src.slice(start).split(/\n\s*\n/, 2)
  return !tagAt(paragraph, 0, env?.['isGrowing'] === true && others.length === 0)
}
