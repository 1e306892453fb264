import type { Point } from '@/renderer/features/board/painter'
import { usePinchZoom } from '@/renderer/ui/use-pinch-zoom'
import { useStore } from '@/store'
import { clamp, useResizeObserver } from '@vueuse/core'
import { computed, reactive, type Ref } from 'vue'
import { fitScale, frameWriting, type Size } from './page-geometry'

interface Options {
  paper: Readonly<Ref<Size>>
  canDrag: () => boolean
  /** The points that the board is to zoom in on; none to show the whole page. */
  framed: () => Point[]
}

/** Fits, zooms, rotates and drags a page inside its board. It is only a transform: nothing is painted again. */
export function usePageTransform(
  board: Readonly<Ref<HTMLElement | null>>,
  { paper, canDrag, framed }: Options,
) {
  const { dispatch } = useStore()
  const transformStyleData = reactive({ scale: 1, rotate: 0, translate: { x: 0, y: 0 } })
  let initScale = 1
  usePinchZoom(() => (canDrag() ? board.value : null), {
    transformStyleData,
    // In a grid the page starts far below the usual lower limit.
    scaleContent: scale => setTransformStyleDataScale(clamp(scale, Math.min(initScale, 0.5), 3)),
  })

  /** `usePinchZoom` counts the offset of a shrunken element in its own pixels. */
  const shrinkage = () => Math.min(transformStyleData.scale, 1)
  const offset = () => {
    const { x, y } = transformStyleData.translate
    return { x: x * shrinkage(), y: y * shrinkage() }
  }

  function place({ scale, x, y }: Point & { scale: number }): void {
    transformStyleData.scale = scale
    transformStyleData.translate = { x: x / shrinkage(), y: y / shrinkage() }
  }

  /** Keeps what is in the middle of the board there. */
  function setTransformStyleDataScale(scale: number): void {
    const growth = scale / transformStyleData.scale
    const { x, y } = offset()
    place({ scale, x: x * growth, y: y * growth })
  }

  function setViewportPosition(): void {
    const size = { width: board.value?.clientWidth ?? 0, height: board.value?.clientHeight ?? 0 }
    if (size.width < 1 || size.height < 1) return
    initScale = fitScale(paper.value, size)
    dispatch('device/setCanvasScale', initScale)
    place(frameWriting(framed(), paper.value, size) ?? { scale: initScale, ...offset() })
  }
  useResizeObserver(board, setViewportPosition)

  return {
    scale: computed(() => transformStyleData.scale),
    style: computed(() => {
      const { scale, rotate } = transformStyleData
      const { x, y } = offset()
      return {
        width: `${paper.value.width}px`,
        height: `${paper.value.height}px`,
        transform: `translate(${x}px, ${y}px) rotate(${rotate}deg) scale(${scale})`,
      }
    }),
    reset(): void {
      Object.assign(transformStyleData, { rotate: 0, translate: { x: 0, y: 0 } })
      setViewportPosition()
    },
    zoom(step: number): void {
      const scale = transformStyleData.scale + step
      setTransformStyleDataScale(scale > 0.001 ? scale : initScale)
    },
    /** A quarter turn clockwise about the middle of the board. */
    rotate(): void {
      const { x, y } = transformStyleData.translate
      transformStyleData.rotate += 90
      transformStyleData.translate = { x: -y, y: x }
    },
  }
}
