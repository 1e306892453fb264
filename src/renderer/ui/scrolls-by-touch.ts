/** Whether a press is on a list that a finger scrolls. It must not drag the panel around the list. */
export function scrollsByTouch({ target, pointerType }: PointerEvent, panel: Element): boolean {
  if (pointerType === 'mouse') return false
  for (
    let element = target as Element | null;
    element && element !== panel;
    element = element.parentElement
  ) {
    const canScroll = element.scrollHeight > element.clientHeight
    if (canScroll && /auto|scroll/.test(getComputedStyle(element).overflowY)) return true
  }
  return false
}
