interface TreeNode {
  /** Only elements have one. */
  tagName?: string
  attributes: Record<string, string>
  style?: Record<string, string>
  children: TreeNode[]
  textContent: string
}

/** The form in which PowerPoint's macro on macOS takes a text box. */
export function elementTree(node: Node): TreeNode {
  const element = node instanceof Element ? node : undefined
  const attributes = [...(element?.attributes ?? [])].filter(({ name }) => name !== 'style')
  const style = element?.getAttribute('style')
  return {
    ...(element && { tagName: element.tagName }),
    attributes: Object.fromEntries(attributes.map(({ name, value }) => [name, value])),
    ...(style != null && { style: declarationsOf(style) }),
    children: [...node.childNodes].map(elementTree),
    textContent: node instanceof Text ? shownText(node) : '',
  }
}

const inlineTags = /^(A|B|CODE|DEL|EM|I|IMG|S|SPAN|STRONG|SUB|SUP|U)$/

/** Around a text, only a space beside a word of the same line counts, and those that HTML keeps: a blank to fill in. */
function shownText({ data, previousSibling, nextSibling }: Text): string {
  const spaceBeside = (sibling: Node | null) =>
    sibling instanceof Element && inlineTags.test(sibling.tagName) ? ' ' : ''
  return data
    .replace(/^[ \t\r\n]+/, spaceBeside(previousSibling))
    .replace(/[ \t\r\n]+$/, spaceBeside(nextSibling))
}

function declarationsOf(style: string): Record<string, string> {
  const declarations = style.split(';').map(declaration => declaration.split(':').map(part => part.trim()))
  return Object.fromEntries(declarations.filter(([name, value]) => name && value).map(([n, v]) => [n, v]))
}
