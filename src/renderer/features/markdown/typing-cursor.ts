/** Where the cursor stands after the last thing that was typed. */
function placeOfCursor(body: Element): Element {
  const last = body.lastElementChild
  if (!last) return body
  // A code card keeps its text in an inner `code`, so the cursor goes there.
  if (last.classList.contains('hl-code')) return last.querySelector('code')!
  if (last.localName !== 'ol') return last
  let place = last
  // For `li > p > img` the cursor ends up in the `p`, since the descent stops above what cannot
  // hold it.
  while (place.lastElementChild && !place.lastElementChild.matches('.katex, .formula-block, img, br')) {
    place = place.lastElementChild
  }
  return place
}

export function createTypingCursor(): { show(body: Element): void; hide(): void } {
  const cursor = document.createElement('span')
  cursor.className = 'input-cursor'
  // Appending the one span again moves it.
  return { show: body => placeOfCursor(body).append(cursor), hide: () => cursor.remove() }
}
