const copiedProperties = new Set([
  ...['color', 'background-color', 'font-size', 'font-family', 'font-weight', 'line-height', 'text-align'],
  ...['text-decoration', 'display', 'margin', 'margin-top', 'margin-left', 'margin-bottom', 'margin-right'],
  ...[
    'padding',
    'padding-top',
    'padding-left',
    'padding-bottom',
    'padding-right',
    'border',
    'width',
    'height',
  ],
  ...['position', 'top', 'left', 'right', 'bottom', 'overflow'],
])
const defaultValues = new Set(['0px', '0', 'none', 'auto', 'static', 'rgba(0, 0, 0, 0)'])

function styleText(element: Element): string {
  const style = getComputedStyle(element)
  const declarations = [...style]
    .filter(name => copiedProperties.has(name) && !defaultValues.has(style.getPropertyValue(name)))
    .map(name => `${name}: ${style.getPropertyValue(name)}; `)
  const size =
    element instanceof HTMLImageElement ? `width: ${element.width}; height: ${element.height};` : ''
  return size + declarations.join('')
}

/** A copy whose elements carry their look in `style` attributes, since the slide has none of our style sheets. */
export function copyHtmlWithStyles(element: HTMLElement): HTMLElement {
  // In a document of its own nothing is loaded.
  const copy = document.implementation.createHTMLDocument().importNode(element, true)
  const copies = copy.querySelectorAll('*')
  element.querySelectorAll('*').forEach((original, index) => {
    copies[index]!.setAttribute('style', styleText(original))
  })
  return copy
}
