const textFields = 'textarea, [contenteditable], input:not([type=checkbox], [type=radio])'

export const isTyping = ({ target }: KeyboardEvent): boolean => (target as Element).matches(textFields)

/** Whether the focused text field or player has a use for the key. All others turn slides. */
export function isForControl(event: KeyboardEvent): boolean {
  const { key } = event
  const control = event.target as HTMLElement
  const isArrow = key.startsWith('Arrow')
  if (control instanceof HTMLMediaElement) return key === ' ' ? !control.ended : isArrow && !control.paused
  if (!isTyping(event)) return false
  const isEmpty = (control as HTMLInputElement).value === ''
  if (isArrow) return !isEmpty
  return !key.startsWith('Page') || (!isEmpty && !control.matches('input'))
}

/** A dialog's own keys, and shortcuts. */
export function isForSomethingElse(event: KeyboardEvent): boolean {
  const { ctrlKey, altKey, metaKey, defaultPrevented } = event
  return defaultPrevented || ctrlKey || altKey || metaKey || document.querySelector('dialog:modal') !== null
}
