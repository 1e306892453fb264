/** What a person sees of a page, as far as that can be told without styles. */

/** An attribute of the dialogs that keep the mouse and the keyboard from everything else. */
export const modalMark = 'data-played-modal'

const isHidden = (element: Element): boolean => {
  const { localName } = element
  if (element.hasAttribute('hidden')) return true
  // The attribute is much faster to read than the element's `style`.
  if (/\b(display: *none|visibility: *hidden)/.test(element.getAttribute('style') ?? '')) return true
  return (
    (localName === 'dialog' && !element.hasAttribute('open')) ||
    /^(script|style|template|svg)$/.test(localName)
  )
}

export function isVisible(element: Element | null): boolean {
  if (!element?.isConnected) return false
  for (let each: Element | null = element; each; each = each.parentElement) if (isHidden(each)) return false
  return true
}

export function visibleText(element: Element): string {
  if (isHidden(element)) return ''
  const parts = [...element.childNodes].map(node =>
    node.nodeType === 3 ? node.textContent! : node.nodeType === 1 ? visibleText(node as Element) : '',
  )
  return parts.join(' ').replace(/\s+/g, ' ').trim()
}
