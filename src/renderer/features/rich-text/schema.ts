import { cleanHtml } from '@/renderer/common/clean-html'
import { DOMParser, Schema, type Attrs, type MarkSpec, type Node, type NodeSpec } from 'prosemirror-model'
import { marks as basicMarks, nodes as basicNodes } from 'prosemirror-schema-basic'

/** Templates centre some captions vertically in a paragraph of a fixed height. */
function centredHeight({ style }: HTMLElement): string {
  const isCentred = ['align-items', 'align-content'].some(name =>
    style.getPropertyValue(name).includes('center'),
  )
  return isCentred ? style.height : ''
}

/** Not written as a flex box, in which differently formatted words would become columns. */
function paragraphStyle({ align, height }: Attrs): string {
  return [align && `text-align: ${align}`, height && `height: ${height}; align-content: unsafe center`]
    .filter(Boolean)
    .join('; ')
}

const paragraph: NodeSpec = {
  attrs: { align: { default: '' }, height: { default: '' } },
  content: 'inline*',
  group: 'block',
  whitespace: 'pre', // a business card's introduction has line breaks
  parseDOM: [
    {
      tag: 'p',
      getAttrs(element) {
        const align = element.getAttribute('align') || element.style.textAlign
        return { align: /left|right|center|justify/.exec(align)?.[0] ?? '', height: centredHeight(element) }
      },
    },
    // The view adds these to hold the caret, and they are stored with the rest of its HTML.
    { tag: 'br.ProseMirror-trailingBreak, img.ProseMirror-separator', ignore: true },
  ],
  toDOM: ({ attrs }) => ['p', { style: paragraphStyle(attrs) }, 0],
}

const link: MarkSpec = {
  attrs: { href: {}, title: { default: null }, target: { default: '_blank' } },
  inclusive: false,
  parseDOM: [
    {
      tag: 'a[href]',
      getAttrs: element => ({ href: element.getAttribute('href'), title: element.getAttribute('title') }),
    },
  ],
  toDOM: ({ attrs }) => ['a', attrs, 0],
}

const script = (tag: string, verticalAlign: string): MarkSpec => ({
  parseDOM: [{ tag }, { style: `vertical-align=${verticalAlign}` }],
  toDOM: () => [tag, 0],
})

const decoration = (tag: string, property: string, line: string): MarkSpec => ({
  parseDOM: [{ tag }, { style: `text-decoration=${line}` }, { style: `text-decoration-line=${line}` }],
  toDOM: () => ['span', { style: `${property}: ${line}` }, 0],
})

/** A mark that keeps the value of one style property in its attribute. */
const styled = (attribute: string, property: string, read = (value: string) => value): MarkSpec => ({
  attrs: { [attribute]: {} },
  parseDOM: [{ style: property, getAttrs: value => ({ [attribute]: read(value) }) }],
  toDOM: ({ attrs }) => ['span', { style: `${property}: ${attrs[attribute]}` }, 0],
})

/** The order of the marks decides how spans nest, and which rule reads a style first. */
export const schema = new Schema({
  nodes: { ...basicNodes, paragraph },
  marks: {
    ...basicMarks,
    link,
    subscript: script('sub', 'sub'),
    superscript: script('sup', 'super'),
    strikethrough: decoration('strike', 'text-decoration-line', 'line-through'),
    underline: decoration('u', 'text-decoration', 'underline'),
    forecolor: styled('color', 'color'),
    backcolor: styled('backcolor', 'background-color'),
    fontsize: styled('fontsize', 'font-size'),
    fontname: styled('fontname', 'font-family', family => family.replace(/["']/g, '')),
    fontweight: styled('fontweight', 'font-weight'),
  },
})

export function readHtml(html: string): Node {
  const { body } = new window.DOMParser().parseFromString(`<div>${cleanHtml(html)}</div>`, 'text/html')
  // Runs of typed spaces must survive the way through the store.
  return DOMParser.fromSchema(schema).parse(body.firstElementChild!, { preserveWhitespace: true })
}

/** Whether two pieces of HTML hold the same text and formatting, however they are written. */
export const isSameText = (one: string, other: string) => readHtml(one).eq(readHtml(other))
