/*
 * Connects a draggable offset with the style of the floating layout. Dragging is disabled until
 * the timer has armed it and whenever another layout is shown; any change of layout puts the
 * offset back to zero.
 */
import { useTimers } from '@/renderer/common/use-timers'
import { useDraggablePanel } from '@/renderer/ui/use-draggable-panel'
import { MeetingMode } from '@/shared/constants'
import { useStore } from '@/store'
import { watch, watchEffect, type Ref } from 'vue'

/** Lets the floating layout be dragged, from 3 s after it is mounted. `root` translates itself by --x and --y. */
export function activeSpeakerDragMixin(root: Readonly<Ref<HTMLElement | null>>): void {
  const { state } = useStore()
  const isFloating = () => state.meetingLayout === MeetingMode.ACTIVE
  let isArmed = false
  const initEvent = () => void (isArmed = true)
  useTimers().after(3000, initEvent)

  const offset = useDraggablePanel(root, { disabled: () => !isArmed || !isFloating() })
  const resetPosition = () => void Object.assign(offset, { x: 0, y: 0 })
  watch(() => state.meetingLayout, resetPosition)

  // Other layouts share the same root, so they get 0px rather than the dragged offset. Before
  // mounting, `root` is null and nothing is written.
  watchEffect(() => {
    const { x, y } = isFloating() ? offset : { x: 0, y: 0 }
    root.value?.style.setProperty('--x', `${x}px`)
    root.value?.style.setProperty('--y', `${y}px`)
  })
}
