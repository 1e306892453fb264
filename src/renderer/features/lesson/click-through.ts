/** During the add-in's slide show the window lets clicks through to the presentation program below it. */
import { bridge } from '@/renderer/common/bridge'
import { ref } from 'vue'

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
