import DOMPurify from 'dompurify'

/** The library's defaults keep these, with which a text could restyle the page, ask for input or cover it. */
const FORBID_TAGS = ['style', 'form', 'input', 'button', 'select', 'textarea', 'dialog']
const FORBID_ATTR = ['popover', 'autofocus', 'autoplay']

/**
 * Makes markup from outside safe to insert. Inline styles stay, because formulas and rich text need them, so the
 * container must have `contain: paint` to keep positioned boxes inside.
 */
export function cleanHtml(markup: string): string {
  return DOMPurify.sanitize(markup, { FORBID_TAGS, FORBID_ATTR, SANITIZE_NAMED_PROPS: true })
}
