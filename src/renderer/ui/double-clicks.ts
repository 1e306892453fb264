/**
 * Some people double-click everything. The second click is dropped where it would press what lies behind a
 * dialog or a list that the first one has closed, the card of a lesson for instance, or close again what the
 * first one has opened.
 */
export function dropStrayClicks(): void {
  let pressed: Element | undefined
  const onClick = (event: MouseEvent): void => {
    const isRepeated = event.detail > 1
    if (isRepeated && pressed && (!pressed.checkVisibility() || pressed.hasAttribute('aria-expanded'))) {
      event.preventDefault()
      event.stopPropagation()
    } else {
      const target = event.target as Element
      pressed = target.closest('button') ?? target
    }
  }
  window.addEventListener('click', onClick, { capture: true })
}
