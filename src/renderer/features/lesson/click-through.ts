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

/** The page still gets pointer moves, so it can tell when the pointer reaches a control. `label` is for the log. */
export function handleSetIgnoreMouse(label: string): void {
  bridge.send('set-ignore-mouse-events', { ignore: true, forward: true })
  isPenetrate.value = true
  console.log('事件穿透:', label)
}

export function handleSetNotIgnoreMouse(label: string): void {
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
    if (isPenetrate.value && pointerType === 'mouse' && target !== area.value)
      handleSetNotIgnoreMouse('leave')
  })
  watch(area, element => !element && isPenetrate.value && handleSetNotIgnoreMouse('no area'))
}
