import { useTimers } from '@/renderer/common/use-timers'
import { PopupDirection } from '@/shared/ai-constants'
import { clamp, useEventListener } from '@vueuse/core'
import { onScopeDispose, ref, shallowRef, type Ref } from 'vue'

/** Movements up to this sum of both offsets leave the layer at home. */
const threshold = 5

/** Drags the float layer by its logo, and tells in which quarter of the window the logo is. */
export function useFloatLayerDrag({ rootRef }: { rootRef: Readonly<Ref<HTMLElement | null>> }) {
  const { after } = useTimers()
  /** "UP" or "DOWN", and "LEFT" or "RIGHT". Panels open towards the middle of the window. */
  const direction = ref(`${PopupDirection.DOWN} ${PopupDirection.RIGHT}`)
  const offsetY = ref(0)
  /** Where the logo lies. At first it counts as lying at the edge. */
  const logoBound = shallowRef({ top: -1, left: -1, right: 16, bottom: 80 })
  /** Stays set for a moment after the release. */
  const moving = ref(false)

  let logo: HTMLElement | undefined
  /** Pointer position for an offset of 0. */
  let grab = { x: 0, y: 0 }
  /** The logo must not get out of reach: the offsets at which it touches the window's edges or title bar. */
  let limits = { left: 0, right: 0, top: 0, bottom: 0 }

  function intMoveEvent(element?: HTMLElement | null): void {
    logo = element ?? undefined
    logo?.addEventListener('pointerdown', press)
  }

  /** As it is drawn: a window that has become smaller holds the layer back. */
  const drawnOffset = () => getComputedStyle(rootRef.value!).translate.split(' ').map(Number.parseFloat)

  function locate(): void {
    const bound = rootRef.value!.getBoundingClientRect()
    if (!bound.width) return // hidden
    offsetY.value = drawnOffset()[1] ?? 0
    const vertical = bound.top + bound.bottom < innerHeight ? PopupDirection.UP : PopupDirection.DOWN
    const horizontal = bound.left + bound.right < innerWidth ? PopupDirection.LEFT : PopupDirection.RIGHT
    direction.value = `${vertical} ${horizontal}`
    logoBound.value = bound
  }
  useEventListener('resize', locate)

  function press(event: PointerEvent): void {
    const style = getComputedStyle(rootRef.value!)
    const [x = 0, y = 0] = drawnOffset()
    const titleBar = Number.parseFloat(style.getPropertyValue('--title-bar-height')) || 0
    const { left, right, top, bottom } = logo!.getBoundingClientRect()
    // A side panel that closes later takes the layer along.
    const panelEdge = rootRef.value!.offsetParent!.getBoundingClientRect().right
    grab = { x: event.clientX - x, y: event.clientY - y }
    limits = {
      left: x - left,
      right: x + panelEdge - right,
      top: y - top + titleBar,
      bottom: y + innerHeight - bottom,
    }
    addEventListener('pointermove', move)
    addEventListener('pointerup', release)
    addEventListener('pointercancel', release)
  }

  function move(event: PointerEvent): void {
    event.preventDefault()
    const x = clamp(event.clientX - grab.x, limits.left, limits.right)
    const y = clamp(event.clientY - grab.y, limits.top, limits.bottom)
    if (Math.abs(x) + Math.abs(y) <= threshold) return
    rootRef.value!.style.setProperty('--x', `${x}px`)
    rootRef.value!.style.setProperty('--y', `${y}px`)
    moving.value = true
    locate()
  }

  function release(): void {
    removeMoveEvent()
    after(300, () => (moving.value = false))
  }

  function removeMoveEvent(): void {
    removeEventListener('pointermove', move)
    removeEventListener('pointerup', release)
    removeEventListener('pointercancel', release)
  }
  onScopeDispose(removeMoveEvent)

  return { direction, offsetY, logoBound, moving, intMoveEvent, removeMoveEvent }
}
