import { usePinchZoom } from '@/renderer/ui/use-pinch-zoom'
import type { MaybeRefOrGetter } from 'vue'

const scaleList = [0.5, 1, 1.5, 2, 3]

/** Pinch and drag, plus the zoom buttons. After a pinch these go to the nearest step in their direction. */
export function useZoomSteps(box: MaybeRefOrGetter<HTMLElement | null | undefined>) {
  const { scale, style, setScale } = usePinchZoom(box)

  function stepTo(step: number | undefined): void {
    if (step) setScale(step)
  }

  return {
    scale,
    style,
    setScale,
    zoomIn: () => stepTo(scaleList.find(step => step > scale.value)),
    zoomOut: () => stepTo(scaleList.findLast(step => step < scale.value)),
  }
}
