/**
 * Some users double-click everything. Drops the second click if it would hit whatever was behind a dialog or
 * list that the first click closed, or undo the first click: close what that opened, or switch back what it switched.
 */
export function dropStrayClicks(): void {
  const toggles = '[aria-expanded], [aria-pressed], [aria-checked]'
  let pressed: Element | undefined
  const onClick = (event: MouseEvent): void => {
    const isRepeated = event.detail > 1
    if (isRepeated && pressed && (!pressed.checkVisibility() || pressed.matches(toggles))) {
      event.preventDefault()
      event.stopPropagation()
    } else {
      const target = event.target as Element
      pressed = target.closest('button') ?? target
    }
  }
  // The press alone would select a text of the dialog that a button opened, or close a menu by taking its focus.
  const onPress = (event: MouseEvent): void => {
    if (event.detail > 1 && pressed?.matches('button') && !pressed.contains(event.target as Element))
      event.preventDefault()
  }
  window.addEventListener('mousedown', onPress, { capture: true })
  window.addEventListener('click', onClick, { capture: true })
}
