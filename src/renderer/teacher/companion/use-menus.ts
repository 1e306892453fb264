import { useTimers } from '@/renderer/common/use-timers'
import { useEscape } from '@/renderer/ui/use-escape'
import { onClickOutside, useEventListener } from '@vueuse/core'
import { computed, ref, type Ref } from 'vue'

/** Opens the menu over the logo: under a mouse, or when a finger taps the logo, until the next tap elsewhere. */
export function useMenus(options: {
  /** The logo with its menu. */
  container: Readonly<Ref<HTMLElement | null>>
  logo: Readonly<Ref<HTMLElement | null>>
  isCovered: () => boolean
}) {
  const { container, logo, isCovered } = options
  const { after } = useTimers()
  const isUnderMouse = ref(false)
  const isTapped = ref(false)
  /** What the menu has opened must not be covered by it. */
  const hiddenMenus = ref(false)

  const closeTapped = () => void (isTapped.value = false)
  // A finger "leaves" as it lifts.
  useEventListener(container, ['pointerenter', 'pointerleave'], ({ type, pointerType }) => {
    if (pointerType === 'mouse') isUnderMouse.value = type === 'pointerenter'
  })
  // A pen "clicks" at the end of a drag too.
  useEventListener(logo, 'click', event => {
    if ((event as PointerEvent).pointerType !== 'mouse' && !isCovered()) isTapped.value = !isTapped.value
  })
  onClickOutside(container, closeTapped)
  useEventListener(window, 'blur', closeTapped)

  function handleHideMenus(): void {
    closeTapped()
    hiddenMenus.value = true
    after(1000, () => (hiddenMenus.value = false))
  }

  const visibleMenus = computed(
    () => (isUnderMouse.value || isTapped.value) && !hiddenMenus.value && !isCovered(),
  )
  // Until the mouse comes again.
  useEscape(
    () => (isUnderMouse.value = isTapped.value = false),
    () => visibleMenus.value,
  )

  return { visibleMenus, handleHideMenus }
}
