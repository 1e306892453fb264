import { useDraggable, useEventListener } from '@vueuse/core'
import { reactive, type Ref } from 'vue'
import { scrollsByTouch } from './scrolls-by-touch'

/** A press that moves no more pixels than this is a click. */
const threshold = 5

interface DragOptions {
  disabled?: () => boolean
  /** A drag has ended; a click does not count. */
  onDrop?: () => void
}

type Area = Pick<DOMRect, 'left' | 'top' | 'right' | 'bottom'>

/** For a panel whose home has moved, for example with the window's corner. */
export function keepWithin(area: Area, panel: HTMLElement, offset: { x: number; y: number }): void {
  const { left, top, right, bottom, width } = panel.getBoundingClientRect()
  if (!width) return
  offset.x += Math.max(0, area.left - left) - Math.max(0, right - area.right)
  offset.y += Math.max(0, area.top - top) - Math.max(0, bottom - area.bottom)
}

export function keepInWindow(panel: HTMLElement | null, offset: { x: number; y: number }): void {
  const area = { left: 0, top: 0, right: window.innerWidth, bottom: window.innerHeight }
  if (panel) keepWithin(area, panel, offset)
}

/**
 * Lets a floating panel be dragged by any point, its buttons included, within the window. Returns the offset
 * from its home position, for the panel to `translate` by.
 */
export function useDraggablePanel(
  panel: Readonly<Ref<HTMLElement | null>>,
  { disabled, onDrop }: DragOptions = {},
) {
  const offset = reactive({ x: 0, y: 0 })
  const home = { x: 0, y: 0 }
  let moved = false

  useDraggable(panel, {
    containerElement: document.documentElement,
    // So that a text field in the panel can keep its presses to itself.
    capture: false,
    onStart(_position, event) {
      moved = false
      if (disabled?.() || scrollsByTouch(event, panel.value!)) return false
      const { left, top } = panel.value!.getBoundingClientRect()
      Object.assign(home, { x: left - offset.x, y: top - offset.y })
      return undefined
    },
    onMove(position) {
      const x = position.x - home.x
      const y = position.y - home.y
      moved ||= Math.abs(x - offset.x) + Math.abs(y - offset.y) > threshold
      if (moved) Object.assign(offset, { x, y })
    },
    onEnd() {
      if (moved) onDrop?.()
    },
  })
  // The click that ends a drag must not press the button under the pointer. Keyboard clicks have no `detail`.
  useEventListener(panel, 'click', event => moved && event.detail > 0 && event.stopPropagation(), {
    capture: true,
  })
  useEventListener(panel, 'dragstart', event => event.preventDefault())

  return offset
}
