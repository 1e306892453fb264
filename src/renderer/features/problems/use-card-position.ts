import { scrollsByTouch } from '@/renderer/ui/scrolls-by-touch'
import { clamp, useElementSize, useEventListener, useParentElement } from '@vueuse/core'
import { computed, ref, type Ref } from 'vue'

const size = { width: 450, height: 258, minHeight: 248 }
/** A press that moves no more pixels than this is a click. */
const threshold = 5

/** Places a result's small card near the bottom right corner. While dragged, it is centred on the pointer. */
export function useCardPosition(card: Readonly<Ref<HTMLElement | null>>) {
  const { width, height } = useElementSize(useParentElement(card))
  const dragged = ref<{ x: number; y: number }>()
  let press: PointerEvent | undefined
  let isDragging = false

  useEventListener(card, 'pointerdown', event => {
    const isOnControl = (event.target as Element).closest('button')
    // The scroll bar lies outside its element's client area.
    const isOnScrollBar = event.offsetX > ((event.target as Element).clientWidth || Infinity)
    const isForList = isOnScrollBar || scrollsByTouch(event, card.value!)
    press = event.button === 0 && !isOnControl && !isForList ? event : undefined
    isDragging = false
  })
  useEventListener(['pointerup', 'pointercancel'], () => (press = undefined))
  useEventListener('pointermove', ({ clientX, clientY, pointerId }) => {
    if (!press) return
    if (!isDragging && Math.hypot(clientX - press.clientX, clientY - press.clientY) <= threshold) return
    isDragging = true
    // Otherwise a quick move would reach the area that turns click-through on.
    card.value?.setPointerCapture(pointerId)
    dragged.value = { x: clientX - size.width / 2, y: clientY - size.height / 2 }
  })

  return computed(() => {
    const { x, y } = dragged.value ?? {
      x: width.value - 1.2 * size.width,
      y: height.value - 1.8 * size.minHeight,
    }
    const lowest = height.value - size.height
    const left = `${clamp(x, 0, width.value - size.width)}px`
    const top = `${clamp(y, 0, lowest)}px`
    if (dragged.value) return { translate: `${left} ${top}` }
    // On a small display the floating camera and a meeting's participants reach down to the card.
    const clear = `max(${top}, var(--camera-space, 0px), var(--participants-height, 0px))`
    return { translate: `${left} min(${clear}, ${lowest}px)` }
  })
}
