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
  /** The drag under way. */
  let toolsState: { press: Point; before: Point } | undefined

  function handleToolDown({ clientX, clientY }: PointerEvent): void {
    if (isEnabled()) toolsState = { press: { x: clientX, y: clientY }, before: displacement.value }
  }

  function handleToolsMove({ clientX, clientY }: PointerEvent): void {
    if (!toolsState || !tools.value) return
    const { press, before } = toolsState
    const offset = { x: clientX - press.x, y: clientY - press.y }
    if (Math.abs(offset.x) + Math.abs(offset.y) <= threshold) return
    if (!checkToolBounds(tools.value.getBoundingClientRect(), offset)) return handleToolsMoveEnd()
    displacement.value = { x: before.x + offset.x, y: before.y + offset.y }
  }

  function handleToolsMoveEnd(): void {
    toolsState = undefined
  }

  useEventListener(tools, 'pointerdown', handleToolDown)
  useEventListener(tools, 'pointermove', handleToolsMove)
  useEventListener(tools, ['pointerup', 'pointerleave'], handleToolsMoveEnd)
}
