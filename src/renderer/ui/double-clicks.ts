/**
 * Some users double-click everything. Drops the second click if it would hit whatever was behind a dialog or
 * list that the first click closed, or close what the first click opened.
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
