/**
 * For the `load.capture` of a chat's list: a picture that arrives after the text would otherwise push the end of the
 * chat out of view.
 */
export function keepEndInView({ currentTarget, target }: Event): void {
  const list = currentTarget as HTMLElement
  const hidden = list.scrollHeight - list.scrollTop - list.clientHeight
  if (hidden <= (target as HTMLElement).offsetHeight + 20) list.scrollTop = list.scrollHeight
}
