import { useStore } from '@/store'
import { useElementBounding, type UseElementBoundingReturn } from '@vueuse/core'
import { onScopeDispose, shallowReactive, type Ref } from 'vue'
import { useRoute } from 'vue-router'
import { useLessonView } from './use-lesson-view'

/** What the companion's words need above it. Above anything taller they would leave the window. */
const wordsHeight = 180

const elements = shallowReactive(new Set<UseElementBoundingReturn>())

/**
 * For the actions bar, a problem's button and the panels above it: the companion's words stay clear of them, unless they are
 * hidden. The waiting room hides them all, a page that fills the window what isn't `overPages`.
 */
export function standAtLowerEdge(
  element: Readonly<Ref<HTMLElement | null>>,
  { overPages = false } = {},
): void {
  const { state } = useStore()
  const { visibleActionBar } = useLessonView()
  const route = useRoute()
  const isCovered = () => !overPages && route.name !== 'teacher' && !state.isSmallWindow
  const bounds = useElementBounding(() => (visibleActionBar.value && !isCovered() ? element.value : null))
  elements.add(bounds)
  onScopeDispose(() => elements.delete(bounds))
}

/** The bounds of what is there now. All of it can be dragged elsewhere. */
export const atLowerEdge = () =>
  [...elements]
    .map(({ left, right, top, bottom }) => ({
      ...{ left: left.value, right: right.value, top: top.value, bottom: bottom.value },
    }))
    .filter(({ top, bottom }) => top > wordsHeight && bottom > innerHeight - 220)
