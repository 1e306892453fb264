/**
 * Whoever double-clicks a dialog's button, or a row of a list that closes at once, would press what lies behind
 * it with the second click: the card of a lesson, "Start". That click is dropped.
 */
export function dropStrayClicks(): void {
  let pressed: Element | undefined
  const onClick = (event: MouseEvent): void => {
    const isRepeated = event.detail > 1
    if (isRepeated && pressed && !pressed.checkVisibility()) {
      event.preventDefault()
      event.stopPropagation()
    } else {
      const target = event.target as Element
      pressed = target.closest('button') ?? target
    }
  }
  window.addEventListener('click', onClick, { capture: true })
}
