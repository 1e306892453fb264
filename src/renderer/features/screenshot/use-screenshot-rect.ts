import { ScreenShotState } from '@/shared/constants'
import { useEventListener } from '@vueuse/core'
import { computed, ref, shallowRef } from 'vue'
import { clipped, fitted, moved, overhang, resized, spanned } from './geometry'
import type { Direction, Point, Rect, Size } from './geometry'

/** A shorter press, in milliseconds, selects the whole display. */
const clickTime = 150
const minimumSelected = 10
const minimumResized = 20
/** A move ends by itself once the rectangle is this far beyond an edge. */
const allowedOverhang = 10

interface Drag {
  press: PointerEvent
  move(offset: Point): void
  end(offset: Point, release: PointerEvent): void
}

const pointOf = ({ clientX, clientY }: PointerEvent): Point => ({ x: clientX, y: clientY })

/** Selecting, moving and resizing the crop rectangle on a display of this size. */
export function useScreenshotRect(display: Size) {
  const status = ref<ScreenShotState>(ScreenShotState.INIT)
  /** Changes only when a drag ends. */
  const rect = shallowRef<Rect>()
  const preview = shallowRef<Rect>()
  let drag: Drag | undefined

  function updateRect(next: Rect): void {
    drag = preview.value = undefined
    rect.value = next
  }

  /** Returns whether the press has started a selection. */
  function handleStartRect(press: PointerEvent): boolean {
    if (status.value !== ScreenShotState.INIT || press.button !== 0) return false
    const start = pointOf(press)
    const span = ({ x, y }: Point) => spanned(start, { x: start.x + x, y: start.y + y }, display)
    status.value = ScreenShotState.START
    preview.value = span({ x: 0, y: 0 })
    drag = {
      press,
      move(offset) {
        status.value = ScreenShotState.MOVING
        preview.value = span(offset)
      },
      end(offset, release) {
        status.value = ScreenShotState.END
        if (release.timeStamp - press.timeStamp < clickTime) selectAll()
        else updateRect(fitted(span(offset), display, minimumSelected))
      },
    }
    return true
  }

  const selectAll = () => updateRect({ left: 0, top: 0, width: display.width, height: display.height })

  const selectedFor = (press: PointerEvent) => (drag || press.button !== 0 ? undefined : rect.value)

  function handleStartMove(press: PointerEvent): void {
    const from = selectedFor(press)
    if (!from) return
    const end = (offset: Point) => updateRect(fitted(moved(from, offset), display))
    drag = {
      press,
      move(offset) {
        if (overhang(preview.value ?? from, display) > allowedOverhang) end(offset)
        else preview.value = moved(from, offset)
      },
      end,
    }
  }

  function handleAnchorMousedown(press: PointerEvent, direction: Direction): void {
    const from = selectedFor(press)
    if (!from) return
    const handleResize = (offset: Point) => (preview.value = resized(from, direction, offset))
    const handleResizeEnd = (offset: Point) =>
      updateRect(fitted(clipped(resized(from, direction, offset), display), display, minimumResized))
    drag = { press, move: handleResize, end: handleResizeEnd }
  }

  /** Undefined for a pointer that is not dragging, such as a second finger. */
  function offsetOf({ pointerId, clientX, clientY }: PointerEvent): Point | undefined {
    if (drag?.press.pointerId !== pointerId) return undefined
    return { x: clientX - drag.press.clientX, y: clientY - drag.press.clientY }
  }

  function handleMove(event: PointerEvent): void {
    const offset = offsetOf(event)
    if (!offset) return
    event.preventDefault()
    drag?.move(offset)
  }

  function handleMoveEnd(event: PointerEvent): void {
    const offset = offsetOf(event)
    if (offset) drag?.end(offset, event)
  }

  /** A cancelled pointer has no position: the drag is undone. */
  function handleCancel(event: PointerEvent): void {
    if (offsetOf(event)) reset(rect.value ? ScreenShotState.END : ScreenShotState.INIT, rect.value)
  }

  function reset(to: ScreenShotState = ScreenShotState.INIT, kept?: Rect): void {
    status.value = to
    drag = preview.value = undefined
    rect.value = kept
  }

  useEventListener('pointermove', handleMove)
  useEventListener('pointerup', handleMoveEnd)
  useEventListener('pointercancel', handleCancel)

  return {
    status,
    rect,
    /** The rectangle as it is drawn, also during a drag. */
    shown: computed(() => preview.value ?? rect.value),
    handleStartRect,
    handleStartMove,
    handleAnchorMousedown,
    reset,
  }
}
