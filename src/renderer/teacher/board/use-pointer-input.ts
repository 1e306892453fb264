import { movesOf } from '@/renderer/common/pointer-moves'
import { eraseAt, marksBetween, strokeLine, strokePath, type Point } from '@/renderer/features/board/painter'
import type { BoardStroke, StrokePoint } from '@/shared/records/board'
import { useStore } from '@/store'
import { useEventListener } from '@vueuse/core'
import { ref, type Ref } from 'vue'
import type { WrittenStroke } from './board-input'
import type { BoardSurface } from './use-board-surface'

interface OpenStroke {
  pointerId: number
  action: BoardStroke['action']
  coords: StrokePoint[]
  /** Where the ink ends, which lags half a move behind the pointer; or where the eraser was. */
  lastDrawn: Point
  startedAt: number
}

/** Writing and erasing with a mouse, a pen or a finger. Returns the tool. */
export function usePointerInput(
  canvas: Readonly<Ref<HTMLCanvasElement | null>>,
  surface: BoardSurface,
  { canWrite, sendCoords }: { canWrite: () => boolean; sendCoords: (stroke: WrittenStroke) => void },
) {
  const { state } = useStore()
  const penAction = ref<BoardStroke['action']>('write')
  let stroke: OpenStroke | undefined

  /** The canvas is stretched for a moment after the window has been resized. */
  function pointOf({ offsetX, offsetY }: PointerEvent): Point {
    const { width, height, clientWidth, clientHeight } = canvas.value!
    return { x: (offsetX * width) / clientWidth, y: (offsetY * height) / clientHeight }
  }

  const sized = ({ x, y }: Point, size: number): StrokePoint => ({ x, y, w: size, h: size, d: 1 })

  function begin(event: PointerEvent): void {
    if (stroke || event.button !== 0 || !canWrite()) return
    // Without it, another program's window that goes would end the stroke.
    canvas.value!.setPointerCapture(event.pointerId)
    const point = pointOf(event)
    const action = penAction.value
    const coords = [sized(point, action === 'write' ? state.lineWidth : state.eraseWidth)]
    stroke = { pointerId: event.pointerId, action, coords, lastDrawn: point, startedAt: Date.now() }
  }

  /** A curve through the midpoints of the moves, so that fast writing has no corners. */
  function drawLine(open: OpenStroke, point: Point, isFinal: boolean): void {
    const { coords, lastDrawn } = open
    const control = coords.at(-1)!
    const context = surface.context()
    coords.push(sized(point, state.lineWidth))
    if (coords.length < 3 && !isFinal) return
    const end = isFinal ? point : { x: (control.x + point.x) / 2, y: (control.y + point.y) / 2 }
    open.lastDrawn = end
    if (coords.length < 3) return strokeLine(context, surface.color(), state.lineWidth, [lastDrawn, end])
    strokePath(context, surface.color(), state.lineWidth, () => {
      context.moveTo(lastDrawn.x, lastDrawn.y)
      context.quadraticCurveTo(control.x, control.y, end.x, end.y)
    })
  }

  /** The pointer is the top-left corner of the eraser; its centre is what the class gets. */
  function eraseLine(open: OpenStroke, point: Point): void {
    const size = state.eraseWidth
    const centre = ({ x, y }: Point) => ({ x: x + size / 2, y: y + size / 2 })
    const mark = sized(centre(point), size)
    const marks = [...marksBetween(centre(open.lastDrawn), mark), mark]
    for (const mark of marks) eraseAt(surface.context(), mark)
    open.coords.push(...marks)
    open.lastDrawn = point
  }

  function follow(event: PointerEvent, isFinal: boolean): void {
    if (stroke?.pointerId !== event.pointerId) return
    if (stroke.action === 'write') drawLine(stroke, pointOf(event), isFinal)
    else eraseLine(stroke, pointOf(event))
    if (isFinal) finish()
  }

  function finish(): void {
    if (!stroke) return
    const { action, coords, lastDrawn, startedAt } = stroke
    stroke = undefined
    if (coords.length < 2) return
    // One that is cut off has not been drawn to its end.
    if (action === 'write')
      strokeLine(surface.context(), surface.color(), state.lineWidth, [lastDrawn, coords.at(-1)!])
    sendCoords({ action, coords, duration: Date.now() - startedAt })
  }

  /** Without the event's position: a cancelled pointer has none. */
  function stop({ pointerId }: PointerEvent): void {
    if (stroke?.pointerId === pointerId) finish()
  }

  useEventListener(canvas, 'pointerdown', begin)
  // The release may have gone to another program.
  useEventListener(canvas, 'pointermove', event =>
    event.buttons > 0 ? movesOf(event).forEach(move => follow(move, false)) : stop(event),
  )
  useEventListener(canvas, 'pointerup', event => follow(event, true))
  useEventListener(canvas, 'pointercancel', stop)
  surface.addInput({
    unsent: () => ({ action: stroke?.action ?? 'write', coords: stroke?.coords ?? [] }),
    finish,
  })

  return penAction
}
