import { useEventListener } from '@/renderer/common/use-event-listener'
import { reactive } from 'vue'

/** A hand that presses a button trembles a little. */
const tremble = 5

/** Lets the pointer move a panel, wherever it takes hold. */
export function useDragged() {
  const offset = reactive({ x: 0, y: 0 })
  /** Where the pointer would be if the panel stood in its place. */
  let grip: typeof offset | undefined
  let moved = false

  useEventListener(document, 'pointermove', ({ clientX, clientY }) => {
    if (!grip) return
    const x = clientX - grip.x
    const y = clientY - grip.y
    moved ||= Math.abs(x - offset.x) + Math.abs(y - offset.y) > tremble
    if (moved) Object.assign(offset, { x, y })
  })
  useEventListener(document, 'pointerup', () => (grip = undefined))

  return {
    offset,
    /** For the panel, with `v-on`. */
    hold: {
      pointerdownCapture({ clientX, clientY }: PointerEvent) {
        grip = { x: clientX - offset.x, y: clientY - offset.y }
        moved = false
      },
      /** What lies under the pointer when it lets go was not meant. */
      clickCapture: (event: MouseEvent) => moved && event.stopPropagation(),
      dragstart: (event: DragEvent) => event.preventDefault(),
    },
  }
}
