import { atLowerEdge } from '@/renderer/features/lesson/lower-edge'
import { PopupDirection } from '@/shared/ai-constants'
import { useStore } from '@/store'
import { useElementBounding, useWindowSize } from '@vueuse/core'
import { computed, watch, type Ref } from 'vue'

/** Between two things that must not touch. */
const gap = 8
/** The microphone's test fits into this width. */
const testWidth = 370

/**
 * Where the companion's words stand: beside its figure, towards the middle of the window, out from under its menu, and
 * above the actions bar and a problem's button. `--room-beside` and `--room` are the width and the height there.
 */
export function useBubblePlace(options: {
  /** The figure's place. */
  layer: Readonly<Ref<HTMLElement | null>>
  menu: () => HTMLElement | undefined
  direction: Readonly<Ref<string>>
  /** How far the figure was dragged up or down. */
  offsetY: Readonly<Ref<number>>
}) {
  const { direction, offsetY } = options
  const { state } = useStore()
  const figure = useElementBounding(options.layer)
  const menu = useElementBounding(options.menu)
  const { width, height } = useWindowSize()
  // A side panel moves the figure.
  watch(() => state.mainIsFull, figure.update, { flush: 'post' })

  function findPlace(isTest: boolean) {
    const isUp = direction.value.includes(PopupDirection.UP)
    const isLeft = direction.value.includes(PopupDirection.LEFT)
    const distance = isLeft ? 10 : 18
    const room = isLeft ? width.value - figure.right.value : figure.left.value
    const menuEnd = isLeft ? menu.right.value - figure.right.value : figure.left.value - menu.left.value
    const below = atLowerEdge()
    const untilBar = below.map(({ left, right }) =>
      isLeft ? left - figure.right.value : figure.left.value - right,
    )
    const besideBar = Math.min(room, ...untilBar) - distance - gap
    // Students are joining during the microphone's test. Down beside the bar it leaves their names free. The pointer tools'
    // button may be there, and beside a figure that was dragged it would lie under the menu.
    const isFree = offsetY.value === 0 && !state.laster.visible
    const isLow = isTest && isFree && besideBar >= testWidth
    const start = menu.width.value && !isLow ? menuEnd + gap : distance
    const lowest = (isLow ? height.value : Math.min(height.value, ...below.map(({ top }) => top))) - gap
    const bottom = figure.bottom.value
    const end = isLow ? lowest : Math.min(bottom, lowest)
    return {
      [isLeft ? 'left' : 'right']: `calc(100% + ${start}px)`,
      [isUp ? 'top' : 'bottom']: isUp ? 0 : `${bottom - end}px`,
      '--room-beside': `${isLow ? besideBar : room - start - gap}px`,
      '--room': isUp
        ? `${lowest - figure.top.value}px`
        : `calc(${end - gap}px - var(--title-bar-height, 0px))`,
      ...(isLow && width.value < 1600 && { fontSize: '18px', paddingInline: '16px' }),
    }
  }

  return { place: computed(() => findPlace(false)), testPlace: computed(() => findPlace(true)) }
}
