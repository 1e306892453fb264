import { useEventListener } from '@vueuse/core'
import { computed, reactive, toValue, watch, type MaybeRefOrGetter } from 'vue'

interface Point {
  x: number
  y: number
}

export interface TransformStyleData {
  scale: number
  /** In pixels, before scaling. */
  translate: Point
}

interface PinchZoomOptions {
  minScale?: number
  maxScale?: number
  /** The custom property under which `style` gives the scale. */
  property?: `--${string}`
  /** The host's own reactive record, if it has one. */
  transformStyleData?: TransformStyleData
  /** Replaces the default reaction to a drag, which is to store the offset. */
  translateContent?: (offset: Point) => void
  /** Replaces the default reaction to a pinch, which is to recentre and store a scale within the limits. */
  scaleContent?: (scale: number) => void
  /** Called after each move of a single pointer. */
  handleMove?: (event: PointerEvent) => void
}

/** Change of scale per move event. */
const pinchStep = 0.02

const pointOf = ({ clientX, clientY }: PointerEvent): Point => ({ x: clientX, y: clientY })
const getDistance = (a: Point, b: Point) => Math.hypot(a.x - b.x, a.y - b.y)

/**
 * Drags an element with one pointer and scales it with two, for as long as `target` gives an element. The element
 * needs `touch-action: none`. Bind `style` to it for `--x`, `--y` and the scale as custom properties.
 */
export function usePinchZoom(
  target: MaybeRefOrGetter<HTMLElement | null | undefined>,
  options: PinchZoomOptions = {},
) {
  const {
    minScale = 0.5,
    maxScale = 3,
    property = '--scaleVal',
    transformStyleData: view = reactive({ scale: 1, translate: { x: 0, y: 0 } }),
    translateContent = offset => (view.translate = offset),
    scaleContent = setScale,
    handleMove,
  } = options

  /** By pointer id, in the order in which they went down. */
  const pointers = new Map<number, Point>()
  let dragOrigin: Point = { x: 0, y: 0 }

  /** Also recentres. */
  function setScale(scale: number): void {
    view.translate = { x: 0, y: 0 }
    if (scale >= minScale && scale <= maxScale) view.scale = scale
  }

  /** A shrunken element needs a larger offset to keep up with the pointer. */
  const shrinkage = () => Math.min(view.scale, 1)

  function startDrag({ x, y }: Point): void {
    dragOrigin = { x: x - view.translate.x * shrinkage(), y: y - view.translate.y * shrinkage() }
  }

  function spread(): number {
    const [first, second] = pointers.values()
    return first && second ? getDistance(first, second) : 0
  }

  function press(event: PointerEvent): void {
    if (event.button !== 0) return
    pointers.set(event.pointerId, pointOf(event))
    if (pointers.size === 1) startDrag(pointOf(event))
  }

  function move(event: PointerEvent): void {
    if (!pointers.has(event.pointerId)) return
    event.preventDefault()
    const before = spread()
    const point = pointOf(event)
    pointers.set(event.pointerId, point)

    if (pointers.size === 1) {
      translateContent({
        x: (point.x - dragOrigin.x) / shrinkage(),
        y: (point.y - dragOrigin.y) / shrinkage(),
      })
      handleMove?.(event)
    } else if (pointers.size === 2) {
      // Rounded, so that the steps reach the limits exactly.
      scaleContent(Number((view.scale + Math.sign(spread() - before) * pinchStep).toFixed(4)))
    }
  }

  function release(event: PointerEvent): void {
    const wasDown = pointers.delete(event.pointerId)
    if (wasDown && pointers.size === 1) startDrag([...pointers.values()][0]!)
  }

  const cancel = () => pointers.clear()

  useEventListener(target, 'pointerdown', press)
  useEventListener(target, 'dragstart', event => event.preventDefault())
  // On the window, so that a fast drag does not lose the element.
  useEventListener('pointermove', move)
  useEventListener('pointerup', release)
  useEventListener('pointercancel', cancel)
  watch(() => toValue(target), cancel)

  const style = computed(() => ({
    [property]: view.scale,
    '--x': `${view.translate.x}px`,
    '--y': `${view.translate.y}px`,
  }))

  return { transformStyleData: view, scale: computed(() => view.scale), style, setScale }
}
