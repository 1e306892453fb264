/**
 * Who gets a click over a show: this window, or what lies below it. That is the presentation program during the add-in's
 * slide show, and the desktop while the screen is shared.
 */
import { bridge } from '@/renderer/common/bridge'
import { useTimers } from '@/renderer/common/use-timers'
import { createSharedComposable, refAutoReset, useEventListener, useMutationObserver } from '@vueuse/core'
import { onScopeDispose, ref, shallowRef, watch, type Ref } from 'vue'

/** Clicks go through the window. */
export const isPenetrate = ref(false)

const doubleClickTime = 500
const slides = '#J_addin, #wpscontroller, .slide-area, .click-shield'

/** Notices that a pressed control has gone: the second click of a double click would turn the slide below it. */
export const useClickGuard = createSharedComposable(() => {
  const { after } = useTimers()
  /** Slides take no click, whoever draws them. */
  const isGuarded = refAutoReset(false, doubleClickTime)
  const pressed = shallowRef<Element>()

  /** It can have been removed or hidden. */
  function checkPressed(): void {
    if (pressed.value?.checkVisibility() !== false) return
    pressed.value = undefined
    isGuarded.value = true
  }

  function press(target: Element): void {
    checkPressed()
    pressed.value = target.closest(slides) ? undefined : target
  }

  useEventListener(document, 'pointerdown', ({ target }) => press(target as Element), { capture: true })
  // Who has moved on to the slide means that, also when its turn takes the control away.
  useEventListener(
    document,
    'pointermove',
    ({ target, buttons }) => buttons === 0 && (target as Element).closest(slides) && press(target as Element),
    { capture: true },
  )
  useEventListener(document, 'click', () => after(0, checkPressed), { capture: true })
  useMutationObserver(
    () => pressed.value && document.body,
    () => pressed.value?.isConnected || checkPressed(),
    { childList: true, subtree: true },
  )

  return { isGuarded, checkPressed, press }
})

type Point = Pick<MouseEvent, 'clientX' | 'clientY'>
/** Only pages cover it. */
export const corner: Point = { clientX: 0, clientY: 0 }

/**
 * `area` is what the page has over the show, as long as there is one. The returned function tells where a finger is, which
 * does not hover; without a point the window keeps the clicks. `label` is for the log.
 */
export function useClickThrough(
  area: Readonly<Ref<HTMLElement | null>>,
): (pointer: Point | undefined, label: string) => void {
  const { isGuarded, checkPressed } = useClickGuard()
  let pointer: Point | undefined = corner

  function decide(label: string): void {
    checkPressed()
    const target = pointer && document.elementFromPoint(pointer.clientX, pointer.clientY)
    const ignore = Boolean(target) && target === area.value && !isGuarded.value
    if (ignore === isPenetrate.value) return
    isPenetrate.value = ignore
    bridge.send('set-ignore-mouse-events', { ignore })
    console.log(ignore ? '事件穿透:' : '禁止事件穿透', label)
  }

  function setPointer(now: Point | undefined, label: string): void {
    pointer = now
    decide(label)
  }

  // While a button is held, whoever got the press also gets the rest.
  useEventListener(
    document,
    ['pointerover', 'pointermove', 'pointerup'],
    event => event.pointerType === 'mouse' && event.buttons === 0 && setPointer(event, 'pointer'),
  )
  // Meanwhile the page must still notice that the mouse has reached a control.
  onScopeDispose(bridge.on('mouse-move-point', point => isPenetrate.value && setPointer(point, 'pointer')))
  // A mouse that rests sends no event when something opens under it. To look there lays the page out, which is too slow
  // for each of a class's reactions and comments.
  let frame = 0
  useMutationObserver(
    () => (isPenetrate.value ? document.body : undefined),
    () => {
      frame ||= requestAnimationFrame(() => {
        frame = 0
        decide('page')
      })
    },
    { childList: true, subtree: true },
  )
  watch([area, isGuarded], () => decide('show'), { flush: 'post' })
  onScopeDispose(() => setPointer(undefined, 'the page closes'))

  return setPointer
}
