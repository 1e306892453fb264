import { useTimers } from '@/renderer/common/use-timers'
import { useEventListener, useResizeObserver } from '@vueuse/core'
import { ref, watch, type Ref } from 'vue'
import { clampOffset, positionOf, type BarPosition, type Point } from './placement'

/** Less than this, in pixels, is a shaky click. */
const dragThreshold = 5
const longPress = 750

/**
 * Lets the user drag a bar that is docked at the bottom centre. The bar translates itself by `--x` and `--y`.
 * While `docked` is true it stays in its place.
 */
export function useDraggableToolbar(bar: Readonly<Ref<HTMLElement | null>>, docked: Readonly<Ref<boolean>>) {
  const { after } = useTimers()
  const position = ref<BarPosition>('bottom')
  /** A long press or a drag has just ended. */
  const toolbarMoving = ref(false)
  let offset: Point = { x: 0, y: 0 }
  const press = ref<{ startTime: number; start: Point; startOffset: Point; hasMoved: boolean }>()
  let endedDrag = false

  // The style is set directly, so that a drag renders nothing.
  function moveTo(wanted: Point): void {
    if (!bar.value) return
    const space = { width: innerWidth, height: innerHeight }
    offset = clampOffset(wanted, bar.value.getBoundingClientRect(), space)
    bar.value.style.setProperty('--x', `${offset.x}px`)
    bar.value.style.setProperty('--y', `${offset.y}px`)
    position.value = positionOf(offset, space)
  }

  function handlePress({ button, clientX: x, clientY: y }: PointerEvent): void {
    if (button !== 0) return
    toolbarMoving.value = endedDrag = false
    press.value = { startTime: Date.now(), start: { x, y }, startOffset: offset, hasMoved: false }
  }

  function handleMove(event: PointerEvent): void {
    event.preventDefault()
    if (!press.value || docked.value) return
    const { start, startOffset } = press.value
    const dx = event.clientX - start.x
    const dy = event.clientY - start.y
    if (Math.abs(dx) + Math.abs(dy) > dragThreshold) press.value.hasMoved = true
    if (press.value.hasMoved) moveTo({ x: startOffset.x + dx, y: startOffset.y + dy })
  }

  function handleRelease(): void {
    if (!press.value) return
    endedDrag = press.value.hasMoved
    toolbarMoving.value = endedDrag || Date.now() - press.value.startTime > longPress
    press.value = undefined
    after(100, () => (toolbarMoving.value = endedDrag = false))
    // The focus would keep an auto-hiding bar open.
    if (endedDrag) bar.value?.querySelector<HTMLElement>(':focus')?.blur()
  }

  const whilePressed = () => (press.value ? window : undefined)
  useEventListener(bar, 'pointerdown', handlePress, { capture: true })
  useEventListener(whilePressed, 'pointermove', handleMove)
  useEventListener(whilePressed, ['pointerup', 'pointercancel'], handleRelease)
  // The bar follows the pointer, so a drag ends with a click on the button where it began.
  useEventListener(bar, 'click', event => endedDrag && event.stopPropagation(), { capture: true })

  useEventListener(window, 'resize', () => moveTo(offset))
  useResizeObserver(bar, () => moveTo(offset))
  watch(docked, isDocked => isDocked && moveTo({ x: 0, y: 0 }))

  return { position, toolbarMoving }
}
