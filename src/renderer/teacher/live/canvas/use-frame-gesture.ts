/*
 * Turns a press on a shape or one of its handles into a drag, tracked by window-wide listeners so
 * that it continues outside the shape. `start` records the pointer and where it was pressed; later
 * moves and the release of that pointer pass through `follow`, which refreshes the shared offset.
 * `shown` derives the provisional rectangle from that offset, and the release turns it into one
 * store update followed by `onChanged`.
 */
import { eventBus } from '@/renderer/common/event-bus'
import type { LiveRect, LiveShape } from '@/shared/records/live'
import { useStore } from '@/store'
import { useEventListener } from '@vueuse/core'
import { computed, shallowRef } from 'vue'
import { movedPosition, resizedRect, stretched, type Direction, type Offset } from './frame-geometry'

interface Gesture {
  pointerId: number
  pressX: number
  pressY: number
  /** The handle that is dragged; none for a move. */
  direction?: Direction
}

/** Moves and resizes a shape. Only `shown` follows the pointer; the store is written once, at the release. */
export function useFrameGesture(shape: () => LiveShape, onChanged: (isResize: boolean) => void) {
  const { state, dispatch } = useStore()
  const gesture = shallowRef<Gesture>()
  const offset = shallowRef<Offset>({ dx: 0, dy: 0 })

  const shown = computed<LiveRect>(() => {
    const { top, left, width, height } = shape()
    if (!gesture.value) return { top, left, width, height }
    const { direction } = gesture.value
    if (direction) return stretched(shape(), direction, offset.value)
    return { top: top + offset.value.dy, left: left + offset.value.dx, width, height }
  })

  function start({ pointerId, pageX, pageY }: PointerEvent, direction?: Direction): void {
    // A second pointer, such as another finger, can't take over a running drag.
    if (gesture.value) return
    // The last drag's offset outlives its release, so without this reset the shape would jump at
    // the press.
    offset.value = { dx: 0, dy: 0 }
    gesture.value = { pointerId, pressX: pageX, pressY: pageY, direction }
  }

  /** Returns the gesture if the event belongs to it. */
  function follow(event: PointerEvent): Gesture | undefined {
    const current = gesture.value
    if (!current || current.pointerId !== event.pointerId) return undefined
    const scale = state.live.canvasScale || 1
    // Measured from the press, not from the last event, so rounding can't add up. At a scale of
    // 0.5, 30 page pixels become 60 canvas units.
    offset.value = { dx: (event.pageX - current.pressX) / scale, dy: (event.pageY - current.pressY) / scale }
    return current
  }

  const hasMoved = () => offset.value.dx !== 0 || offset.value.dy !== 0

  function handleMove(event: PointerEvent): void {
    const current = follow(event)
    if (!current || current.direction || !hasMoved()) return
    const val = { shapeId: shape().id, props: movedPosition(shape(), offset.value) }
    eventBus.emit('LIVE_SETTING', { command: 'ShapeMove', val })
  }

  function handleRelease(event: PointerEvent): void {
    const current = follow(event)
    if (!current) return
    gesture.value = undefined
    const { direction } = current
    // A plain click writes nothing, whereas releasing a handle commits even at offset zero.
    if (!direction && !hasMoved()) return
    const props = direction
      ? resizedRect(shape(), direction, offset.value)
      : movedPosition(shape(), offset.value)
    dispatch('live/updateShape', { id: shape().id, props })
    onChanged(Boolean(direction))
  }

  useEventListener('pointermove', handleMove)
  useEventListener('pointerup', handleRelease)
  // A cancelled drag writes nothing to the store, and `shown` falls back to the shape's own
  // rectangle.
  useEventListener('pointercancel', () => (gesture.value = undefined))

  return { shown, start }
}
