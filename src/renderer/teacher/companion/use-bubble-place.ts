import { problemSpace } from '@/renderer/features/problems/use-problem-space'
import { PopupDirection } from '@/shared/ai-constants'
import { LessonType } from '@/shared/constants'
import { useStore } from '@/store'
import { useElementBounding, useWindowSize } from '@vueuse/core'
import { computed, type Ref } from 'vue'

/** Between two things that must not touch. */
const gap = 8

/**
 * Where the companion's words stand: beside its figure, towards the middle of the window, out from under its menu, and
 * above the actions bar and a problem's button. `--room-beside` and `--room` are the width and the height there.
 */
export function useBubblePlace(options: {
  /** The figure's place. */
  layer: Readonly<Ref<HTMLElement | null>>
  direction: Readonly<Ref<string>>
  isMenuOpen: Readonly<Ref<boolean>>
}) {
  const { layer, direction, isMenuOpen } = options
  const { state } = useStore()
  const figure = useElementBounding(layer)
  const { width, height } = useWindowSize()

  function findPlace(isTest: boolean) {
    const isUp = direction.value.includes(PopupDirection.UP)
    const isLeft = direction.value.includes(PopupDirection.LEFT)
    const bottom = figure.bottom.value
    const distance = isLeft ? 10 : 18
    const room = (isLeft ? width.value - figure.right.value : figure.left.value) - distance
    const besideBar = room - width.value / 2 - 196
    const isOnline = state.lesson && state.lesson.type !== LessonType['ON-CAMPUS']
    // Students are joining during the microphone's test. Down beside the bar it leaves their names free.
    // Elsewhere, or above a problem's button, it would lie under the menu.
    const isFree = Math.round(height.value - bottom) === 80 && !problemSpace.value
    const isLow = isTest && isFree && !isOnline && besideBar >= 370
    const menu = !isMenuOpen.value || isLow ? 0 : isLeft ? 180 : 156
    // With the strip of a meeting, a live, or a recording that has broken off.
    const bar = isOnline || state.hasRecordingStopped ? 115 : 72
    const lowest = height.value - (isLow ? 0 : Math.max(bar, problemSpace.value)) - gap
    // The member list has buttons down there.
    const end = isLow && !state.visibleMembers ? lowest : Math.min(bottom, lowest)
    return {
      [isLeft ? 'left' : 'right']: `calc(100% + ${distance + menu}px)`,
      [isUp ? 'top' : 'bottom']: isUp ? 0 : `${bottom - end}px`,
      '--room-beside': `${isLow ? besideBar : room - menu - gap}px`,
      '--room': isUp
        ? `${lowest - figure.top.value}px`
        : `calc(${end - gap}px - var(--title-bar-height, 0px))`,
      ...(isLow && width.value < 1600 && { fontSize: '18px', paddingInline: '16px' }),
    }
  }

  return { place: computed(() => findPlace(false)), testPlace: computed(() => findPlace(true)) }
}
