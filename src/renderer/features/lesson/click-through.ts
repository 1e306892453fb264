/**
 * The window lets clicks through to what is below it: to the presentation program during the add-in's slide show,
 * and to the desktop while a student shares the screen.
 */
import { bridge } from '@/renderer/common/bridge'
import { useEventListener } from '@vueuse/core'
import { ref, watch, type Ref } from 'vue'

/** Click-through is on. */
export const isPenetrate = ref(false)
/** The lesson page has been touched since it opened. */
export const isTouchScreen = ref(false)

/** How long the window keeps the clicks after something over the show has closed. */
export const doubleClickTime = 500
let waiting = 0

function stopWaiting(): void {
  window.clearTimeout(waiting)
  waiting = 0
}

/** The page still gets pointer moves, so it can tell when the pointer reaches a control. `label` is for the log. */
export function handleSetIgnoreMouse(label: string): void {
  stopWaiting()
  bridge.send('set-ignore-mouse-events', { ignore: true, forward: true })
  isPenetrate.value = true
  console.log('事件穿透:', label)
}

/** For a change that the pointer didn't make: the second click of a double click must not reach the show. */
export function ignoreMouseSoon(label: string): void {
  stopWaiting()
  waiting = window.setTimeout(() => {
    // A mouse that rests on a button sends no event that would take the clicks back. A finger leaves it hovered.
    const isOnControl = !isTouchScreen.value && document.querySelector('button:hover')
    if (isOnControl) handleSetNotIgnoreMouse(label)
    else handleSetIgnoreMouse(label)
  }, doubleClickTime)
}

export function handleSetNotIgnoreMouse(label: string): void {
  stopWaiting()
  bridge.send('set-ignore-mouse-events', { ignore: false })
  isPenetrate.value = false
  console.log('禁止事件穿透', label)
}

/** Lets the mouse through while it is over `area`, and takes it back over every control. */
export function useMouseThrough(area: Readonly<Ref<HTMLElement | null>>): void {
  useEventListener(
    area,
    'pointerenter',
    event => event.pointerType === 'mouse' && handleSetIgnoreMouse('enter'),
  )
  // Not the area's `pointerleave`, which click-through itself can cause. This also covers a pointer that was on a
  // control already when click-through came on.
  useEventListener(document, ['pointerover', 'pointermove'], ({ target, pointerType }) => {
    if ((isPenetrate.value || waiting) && pointerType === 'mouse' && target !== area.value)
      handleSetNotIgnoreMouse('leave')
  })
  watch(area, element => !element && isPenetrate.value && handleSetNotIgnoreMouse('no area'))
}
