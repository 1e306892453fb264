import DOMPurify from 'dompurify'

/** The library's defaults keep these, with which a text could restyle the page, ask for input or cover it. */
const FORBID_TAGS = ['style', 'form', 'input', 'button', 'select', 'textarea', 'dialog']
const FORBID_ATTR = ['popover', 'autofocus', 'autoplay', 'download']

const purifier = DOMPurify(window)
purifier.addHook('afterSanitizeAttributes', element => {
  removeDragRegion(element)
  removeInternalLink(element)
  removeHookClasses(element)
})

/** No container clips a drag region, so one could swallow every click in the window. */
function removeDragRegion({ style, classList }: Element & Partial<ElementCSSInlineStyle>): void {
  if (classList.contains('draggable')) classList.remove('draggable')
  style?.removeProperty('app-region')
  style?.removeProperty('-webkit-app-region')
}

/** A relative link would lead the window to another of our pages, for instance out of the lesson. */
function removeInternalLink(element: Element): void {
  if (element.localName !== 'a' && element.localName !== 'area') return
  for (const name of ['href', 'xlink:href']) {
    if (!/^https?:\/\//i.test(element.getAttribute(name) ?? '')) element.removeAttribute(name)
  }
}

/** Our code finds elements by these classes, for instance to press the one that has the presenter's focus. */
function removeHookClasses({ classList }: Element): void {
  for (const name of [...classList]) {
    if (name.startsWith('J_')) classList.remove(name)
  }
}

/**
 * Makes markup from outside safe to insert. Inline styles stay, because formulas and rich text need them, so the
 * container must have `contain: paint` to keep positioned boxes inside.
 */
export function cleanHtml(markup: string): string {
  return purifier.sanitize(markup, { FORBID_TAGS, FORBID_ATTR, SANITIZE_NAMED_PROPS: true })
}

/**
 * The first SVG of markup from outside, to be drawn as an image. It keeps the ids, styles and references that a
 * drawing needs, so it must not be inserted into the page.
 */
export function cleanSvg(markup: string): SVGSVGElement | undefined {
  const fragment = purifier.sanitize(markup, {
    USE_PROFILES: { svg: true, svgFilters: true },
    ADD_TAGS: ['use'],
    RETURN_DOM_FRAGMENT: true,
  })
  return fragment?.querySelector('svg') ?? undefined
}
