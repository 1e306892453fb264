import type { MarkdownIt, StateBlock } from 'markdown-it'
import { formulaAt } from './formula-at'

/** Stands for a line between two cells that belongs to a formula or to code. */
const bar = '\uE000'

/** They would begin the next line if they were not part of the formula. */
const closingMarks = /[,.;:?)，。、；：？！）]*/y

/** Formulas as tokens "formula", in paragraphs, lists, quotes and cells. The renderer needs a rule for them. */
export function formulas(markdown: MarkdownIt): void {
  markdown.inline.ruler.before('escape', 'formula', (state, silent) => {
    const { src, pos, env } = state
    const formula = formulaAt(src, pos, env?.['isGrowing'] === true)
    if (!formula) return false
    closingMarks.lastIndex = formula.end
    const [marks] = closingMarks.exec(src)!
    if (!silent) {
      const token = state.push('formula', '', 0)
      const markup = src.slice(pos, formula.end)
      Object.assign(token, { content: formula.tex, markup, info: marks, meta: { formula } })
    }
    state.pos = formula.end + marks.length
    return true
  })

  // Only the text's last line can go on.
  markdown.core.ruler.at('inline', ({ tokens, env, md }) => {
    const last = tokens.findLast(({ nesting }) => nesting >= 0)
    for (const token of tokens) {
      if (token.type !== 'inline') continue
      const isGrowing = env?.['isGrowing'] === true && token === last
      md.inline.parse(token.content, md, { ...env, isGrowing }, (token.children ??= []))
    }
  })

  // Within a formula a line such as "= b", "- c" or an empty one is no heading, no item and no end.
  markdown.block.ruler.before('lheading', 'formula_paragraph', (state, startLine, endLine) => {
    const nextLine = endOfParagraph(state, startLine, endLine)
    if (!nextLine) return false
    state.line = nextLine
    const map: [number, number] = [startLine, nextLine]
    Object.assign(state.push('paragraph_open', 'p', 1), { map })
    const content = state.getLines(startLine, nextLine, state.blkIndent, false).trim()
    Object.assign(state.push('inline', '', 0), { content, map, children: [] })
    state.push('paragraph_close', 'p', -1)
    return true
  })

  const table = markdown.block.ruler.getRules('')[0]!
  markdown.block.ruler.at(
    'table',
    (state, startLine, endLine, silent) => {
      const { src, bMarks, eMarks } = state
      const secondLine = src.slice(bMarks[startLine + 1], eMarks[startLine + 1])
      if (!/^[\s>|:-]+$/.test(secondLine)) return table(state, startLine, endLine, silent)
      const first = state.tokens.length
      const from = bMarks[startLine]!
      const rows = src.slice(from).split(/\n\s*\n/, 1)[0]!
      const hidden = rows.replace(/.+/g, row => (barsIn(row) > barsIn(secondLine) ? hideBars(row) : row))
      state.src = src.slice(0, from) + hidden + src.slice(from + rows.length)
      const isTable = table(state, startLine, endLine, silent)
      state.src = src
      for (const token of state.tokens.slice(first)) token.content = token.content.replaceAll(bar, '|')
      return isTable
    },
    { alt: ['paragraph', 'reference'] },
  )
}

/** The line after a paragraph with a formula that goes over several lines. Undefined for all others. */
function endOfParagraph(state: StateBlock, startLine: number, endLine: number): number | undefined {
  const [firstLines = ''] = state.src.slice(state.bMarks[startLine]).split(/\n\s*\n/, 1)
  if (!/\$\$|\\\[|\\begin\{/.test(firstLines)) return undefined
  const { parentType } = state
  state.parentType = 'paragraph'
  const terminators = state.md.block.ruler.getRules('paragraph')
  const isEnd = (line: number) =>
    state.isEmpty(line) ||
    (state.sCount[line]! - state.blkIndent <= 3 && terminators.some(rule => rule(state, line, endLine, true)))
  let line = startLine + 1
  let isWithinFormula = false
  const text = state.getLines(startLine, endLine, state.blkIndent, false)
  let place = 0
  let lineOfPlace = startLine
  const lineAt = (next: number) => {
    lineOfPlace += text.slice(place, next).split('\n').length - 1
    place = next
    return lineOfPlace
  }
  for (const { start, end } of findFormulas(text, state.env?.['isGrowing'] === true)) {
    const firstLine = lineAt(start)
    while (line <= firstLine && !isEnd(line)) line++
    if (line <= firstLine) break
    const lastLine = lineAt(end)
    if (lastLine === firstLine) continue
    isWithinFormula = true
    line = lastLine + 1
  }
  while (line < endLine && !isEnd(line)) line++
  state.parentType = parentType
  return isWithinFormula ? line : undefined
}

/** The formulas outside of inline code. A sign that begins none is found too, with no length. */
function* findFormulas(text: string, isGrowing = false): Generator<{ start: number; end: number }> {
  const marks = /(`+)[^]*?[^`]\1(?!`)|\\[^]|\$/g
  for (let mark = marks.exec(text); mark; mark = marks.exec(text)) {
    const formula = formulaAt(text, mark.index, isGrowing)
    yield { start: mark.index, end: formula?.end ?? mark.index }
    if (formula) marks.lastIndex = formula.end
  }
}

/** The lines between cells. Only a row that has too many holds some that belong to a formula or to code. */
const barsIn = (row: string): number => row.match(/(?<!\\)\|(?!\s*$)/g)?.length ?? 0

function hideBars(rows: string): string {
  const hide = (text: string) => text.replace(/(?<!\\)\|/g, bar)
  let hidden = rows
  for (const { start, end } of findFormulas(rows)) {
    hidden = hidden.slice(0, start) + hide(rows.slice(start, end)) + hidden.slice(end)
  }
  return hidden.replace(/(`+)[^\n]*?[^`\n]\1(?!`)/g, hide)
}
