/**
 * A quick command's text as nodes for an editable area. Its parts in square brackets become tags that the teacher
 * overwrites.
 */
export function parserText(text: string): DocumentFragment {
  const fragment = document.createDocumentFragment()
  for (const part of text.split(/(\n|\[[^\]]*\])/)) {
    if (part === '\n') fragment.append(document.createElement('br'))
    else if (/^\[.*\]$/s.test(part)) fragment.append(editTag(part.slice(1, -1)))
    else fragment.append(part)
  }
  return fragment
}

function editTag(text: string): HTMLElement {
  const tag = document.createElement('span')
  tag.className = 'highlight-input-edit-tag'
  tag.tabIndex = 0
  const inner = document.createElement('span')
  inner.className = 'inner'
  inner.textContent = text
  tag.append(inner)
  return tag
}

/** The text of an editable area as it stands now. */
export function parserTextBack(area: Node): string {
  if (area instanceof Text) return area.data
  if (area instanceof HTMLBRElement) return '\n'
  return [...area.childNodes].map(parserTextBack).join('')
}
