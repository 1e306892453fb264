import { useElementBounding, type UseElementBoundingReturn } from '@vueuse/core'
import { onScopeDispose, shallowReactive, type Ref } from 'vue'

const elements = shallowReactive(new Set<UseElementBoundingReturn>())

/** For the actions bar, a problem's button and the result above it: what opens over the lesson stays clear of them. */
export function standAtLowerEdge(element: Readonly<Ref<HTMLElement | null>>): void {
  const bounds = useElementBounding(element)
  elements.add(bounds)
  onScopeDispose(() => elements.delete(bounds))
}

/** The bounds of what is there now. All of it can be dragged elsewhere. */
export const atLowerEdge = () =>
  [...elements]
    .map(({ left, right, top, bottom }) => ({
      ...{ left: left.value, right: right.value, top: top.value, bottom: bottom.value },
    }))
    .filter(({ top, bottom }) => bottom > top && bottom > innerHeight - 220)
