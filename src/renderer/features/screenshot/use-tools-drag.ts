import { useEventListener } from '@vueuse/core'
import type { Ref } from 'vue'
import type { Point } from './geometry'

/** A shorter drag is a click on a button. */
const threshold = 5
const edgeGap = 5

/** Whether the tool bar may move further in this direction. */
function checkToolBounds({ top, right, bottom, left }: DOMRect, { x, y }: Point): boolean {
  const isBlockedVertically = y > 0 ? innerHeight - bottom < edgeGap : top < edgeGap
  const isBlockedSideways = x > 0 ? innerWidth - right < edgeGap : left < edgeGap
  return !isBlockedVertically && !isBlockedSideways
}

/** Lets the teacher drag the tool bar off the part of the picture that is to be marked. */
export function useToolsDrag(
  tools: Readonly<Ref<HTMLElement | null>>,
  displacement: Ref<Point>,
  isEnabled: () => boolean,
): void {
  let drag: { press: Point; before: Point } | undefined

  useEventListener(tools, 'pointerdown', ({ clientX, clientY }) => {
    if (isEnabled()) drag = { press: { x: clientX, y: clientY }, before: displacement.value }
  })

  useEventListener(tools, 'pointermove', ({ clientX, clientY }) => {
    if (!drag || !tools.value) return
    const offset = { x: clientX - drag.press.x, y: clientY - drag.press.y }
    if (Math.abs(offset.x) + Math.abs(offset.y) <= threshold) return
    if (!checkToolBounds(tools.value.getBoundingClientRect(), offset)) drag = undefined
    else displacement.value = { x: drag.before.x + offset.x, y: drag.before.y + offset.y }
  })

  useEventListener(tools, ['pointerup', 'pointerleave'], () => (drag = undefined))
}
