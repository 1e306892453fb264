/*
 * Turns pointer events on a page's canvas into comment strokes. One stroke at a time is open:
 * pressing starts it, moves of the same pointer draw and extend it, and lifting, leaving or
 * cancelling closes it and hands it to the caller.
 */
import { movesOf } from '@/renderer/common/pointer-moves'
import { colorOf } from '@/renderer/features/board/colors'
import { strokeLine } from '@/renderer/features/board/painter'
import type { CommentLines } from '@/shared/records/pens'
import { useStore } from '@/store'
import { useEventListener } from '@vueuse/core'
import type { Ref } from 'vue'

export function drawWithColor(
  context: CanvasRenderingContext2D,
  { color, lineWidth, coords }: CommentLines,
): void {
  strokeLine(context, colorOf(color), lineWidth, coords)
}

/** Lets the teacher write on a student's page while `canWrite`, and reports each finished stroke. */
export function useCommentPen(
  canvas: Readonly<Ref<HTMLCanvasElement | null>>,
  canWrite: () => boolean,
  onStroke: (lines: CommentLines) => unknown,
): void {
  const { state } = useStore()
  let stroke: { pointerId: number; lines: CommentLines } | undefined

  /** An event's offset is in the canvas's own pixels, however the page is zoomed and rotated. */
  const pointOf = ({ offsetX, offsetY }: PointerEvent, size: number) => ({
    x: offsetX,
    y: offsetY,
    w: size,
    h: size,
  })

  useEventListener(canvas, 'pointerdown', event => {
    // A second finger cannot start another stroke, and other mouse buttons do not write.
    // `canWrite` is asked only here, so a stroke that has begun goes on if the answer changes.
    if (stroke || event.button !== 0 || !canWrite()) return
    const { fillStyle: color, lineWidth } = state.device
    // Colour and width are fixed for the whole stroke, even if the tools change meanwhile.
    stroke = { pointerId: event.pointerId, lines: { color, lineWidth, coords: [pointOf(event, lineWidth)] } }
  })

  useEventListener(canvas, 'pointermove', event => {
    if (stroke?.pointerId !== event.pointerId) return
    const { lines } = stroke
    const added = movesOf(event).map(move => pointOf(move, lines.lineWidth))
    // Only the new piece is drawn, starting at the last stored point so that it joins on. This
    // must come before the push, which would make the newest point the last one.
    drawWithColor(canvas.value!.getContext('2d')!, { ...lines, coords: [lines.coords.at(-1)!, ...added] })
    lines.coords.push(...added)
  })

  useEventListener(canvas, ['pointerup', 'pointerleave', 'pointercancel'], event => {
    if (stroke?.pointerId !== event.pointerId) return
    const { lines } = stroke
    // Cleared first, so a "pointerleave" that follows the "pointerup" finds no stroke and reports
    // nothing twice.
    stroke = undefined
    // A mere tap has one point and has drawn nothing, so it is dropped.
    if (lines.coords.length > 1) onStroke(lines)
  })
}
