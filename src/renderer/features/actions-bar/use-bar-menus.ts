import { useTimers } from '@/renderer/common/use-timers'
import { useEscape } from '@/renderer/ui/use-escape'
import { computed, reactive, shallowRef, type ComputedRef } from 'vue'

/** In milliseconds. They let a click inside a menu land before the menu goes. */
export interface CloseDelays {
  click: number
  blur: number
}

/** The pop-up menus of a bar, of which one at most is open. Each name is also a flag of the result. */
export function useBarMenus<Name extends string>(delays: Record<Name, CloseDelays>) {
  const { after } = useTimers()
  const current = shallowRef<Name>()
  let cancelClose = () => {}

  function open(name: Name | undefined): void {
    cancelClose()
    current.value = name
  }

  /** At once, or after the delay for that cause. Does nothing if another menu is open. */
  function close(name: Name, cause?: keyof CloseDelays): void {
    if (current.value !== name) return
    if (!cause) return open(undefined)
    cancelClose()
    cancelClose = after(delays[name][cause], () => open(undefined))
  }

  useEscape(
    () => open(undefined),
    () => current.value !== undefined,
  )

  const toggle = (name: Name) => (current.value === name ? close(name, 'click') : open(name))
  const flags = Object.fromEntries(
    Object.keys(delays).map(name => [name, computed(() => current.value === name)]),
  ) as Record<Name, ComputedRef<boolean>>

  return reactive({ ...flags, open, close, toggle })
}
