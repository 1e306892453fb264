import { positionOf } from '@/renderer/features/actions-bar/placement'
import { keepInWindow, useDraggablePanel } from '@/renderer/ui/use-draggable-panel'
import { useStore } from '@/store'
import { useWindowSize } from '@vueuse/core'
import { computed, watch, type Ref } from 'vue'

/** Lets the student drag the bar anywhere in the window. The bar translates itself by `offset`. */
export function actionsBarDrag(bar: Readonly<Ref<HTMLElement | null>>) {
  const { state } = useStore()
  const { width, height } = useWindowSize()
  const offset = useDraggablePanel(bar)
  const position = computed(() => positionOf(offset, { width: width.value, height: height.value }))

  function resetMoveOffset(): void {
    Object.assign(offset, { x: 0, y: 0 })
  }

  // The bar's home moves with the window's corner and with the side panel.
  const checkBounds = () => keepInWindow(bar.value, offset)
  watch([width, height, () => state.student.rightType], checkBounds, { flush: 'post' })
  watch(() => state.student.hasJoined, resetMoveOffset)

  return { offset, position }
}
