import { useEventListener } from '@vueuse/core'
import { ref, type Ref } from 'vue'
import { useEscape } from './use-escape'

/**
 * Whether a list of buttons is open that drops down from another button; `root` holds both. The arrows move through it,
 * Enter and Space choose, and it closes by Escape or when it loses the focus. With `byPointing` it is also open while
 * the mouse is over it.
 */
export function useDropList(
  root: Readonly<Ref<HTMLElement | null>>,
  { byPointing = false } = {},
): Ref<boolean> {
  const isOpen = ref(false)
  const isOnTop = useEscape(
    () => {
      goBack()
      isOpen.value = false
    },
    () => isOpen.value,
  )

  /** From an entry, which goes with the list. */
  function goBack(): void {
    if (root.value?.contains(document.activeElement))
      root.value.querySelector<HTMLElement>('[aria-haspopup]')!.focus()
  }

  // Not the mouse events: after a finger's tap they tell that the mouse, which lies elsewhere, has left.
  if (byPointing)
    useEventListener(root, ['pointerenter', 'pointerleave'], ({ type, pointerType }: PointerEvent) => {
      if (pointerType === 'mouse') isOpen.value = type === 'pointerenter'
    })

  useEventListener(root, 'focusout', ({ relatedTarget }) => {
    if (!root.value?.contains(relatedTarget as Node | null)) isOpen.value = false
  })

  function onKey(event: KeyboardEvent): void {
    if (!isOpen.value || !isOnTop()) return
    const entries = [...root.value!.querySelectorAll<HTMLElement>('[role=option], [role^=menuitem]')]
    const focused = entries.indexOf(event.target as HTMLElement)
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key]
    if (step) {
      const chosen = entries.findIndex(entry => entry.matches('[aria-selected=true], [aria-checked=true]'))
      const wanted = (focused < 0 ? chosen : focused) + step
      entries[Math.min(Math.max(wanted, 0), entries.length - 1)]?.focus()
    } else if (focused >= 0 && ['Enter', ' '].includes(event.key)) {
      entries[focused]!.click()
      goBack()
    } else return
    event.preventDefault()
  }
  // Wherever the focus is: the list may have opened under the pointer. The lesson page would turn slides by these keys.
  useEventListener(window, 'keydown', onKey, { capture: true })

  return isOpen
}
