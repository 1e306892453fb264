import { movesOf } from '@/renderer/common/pointer-moves'
import { useEventListener } from '@vueuse/core'
import type { Ref } from 'vue'
import { pixelRatio } from './capture'
import { drawCurves, penColors, Stroke, type Curve, type PenPoint, type PenSettings } from './pen'

/** Draws on the canvas while it gets pointer events. `drawCrop` puts the unmarked picture back, for an undo. */
export function initCanvasEvent(
  canvas: Readonly<Ref<HTMLCanvasElement | null>>,
  settings: Readonly<Ref<PenSettings>>,
  drawCrop: () => void,
) {
  const strokes: Stroke[] = []
  /** The stroke under way. */
  let drawOpen: { stroke: Stroke; pointerId: number } | undefined

  const pointOf = ({ offsetX, offsetY, pressure }: PointerEvent): PenPoint => ({
    x: offsetX,
    y: offsetY,
    pressure,
  })

  function draw({ color }: Stroke, curves: Curve[]): void {
    const context = canvas.value?.getContext('2d')
    if (context) drawCurves(context, curves, color, pixelRatio())
  }

  useEventListener(canvas, 'pointerdown', event => {
    if (drawOpen || event.button !== 0) return
    event.preventDefault()
    // The stroke must end even if the pen is lifted outside the rectangle.
    canvas.value?.setPointerCapture(event.pointerId)
    const { lineWidth, fillStyle } = settings.value
    drawOpen = {
      stroke: new Stroke(pointOf(event), lineWidth, penColors[fillStyle]),
      pointerId: event.pointerId,
    }
    strokes.push(drawOpen.stroke)
  })

  useEventListener(canvas, ['pointermove', 'pointerup'], event => {
    if (drawOpen?.pointerId !== event.pointerId) return
    event.preventDefault()
    const { stroke } = drawOpen
    const isRelease = event.type === 'pointerup'
    for (const move of movesOf(event)) draw(stroke, stroke.add(pointOf(move), { isRelease }))
  })

  useEventListener(canvas, 'lostpointercapture', ({ pointerId }) => {
    if (drawOpen?.pointerId === pointerId) drawOpen = undefined
  })

  /** Removes the newest stroke. */
  function handleRestore(): void {
    if (drawOpen || !strokes.pop()) return
    drawCrop()
    for (const stroke of strokes) draw(stroke, stroke.curves)
  }

  return { handleRestore }
}
