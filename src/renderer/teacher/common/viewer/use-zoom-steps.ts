import { usePinchZoom } from '@/renderer/ui/use-pinch-zoom'
import { useEventListener } from '@vueuse/core'
import { toValue, type MaybeRefOrGetter } from 'vue'

const scaleList = [0.5, 1, 1.5, 2, 3]

/** Pinch, drag and wheel, plus the zoom buttons. After a pinch these go to the nearest step in their direction. */
export function useZoomSteps(box: MaybeRefOrGetter<HTMLElement | null | undefined>) {
  const { scale, style, setScale, transformStyleData: view } = usePinchZoom(box)

  /** Scrolls what is taller than the window, until its end is well in view. */
  function scroll({ deltaY }: WheelEvent): void {
    const content = toValue(box)?.firstElementChild?.getBoundingClientRect()
    if (!content) return
    const hidden = deltaY > 0 ? content.bottom - innerHeight * 0.8 : innerHeight * 0.2 - content.top
    const distance = Math.sign(deltaY) * Math.max(Math.min(Math.abs(deltaY), hidden), 0)
    view.translate = { x: view.translate.x, y: view.translate.y - distance / scale.value }
  }
  useEventListener(box, 'wheel', scroll, { passive: true })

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
