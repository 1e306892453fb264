import { bridge } from '@/renderer/common/bridge'
import { useTimers } from '@/renderer/common/use-timers'
import { corner, isPenetrate, useClickGuard, useClickThrough } from '@/renderer/features/lesson/click-through'
import { useCurrentProblem } from '@/renderer/features/problems/current-problem'
import { AddinStatusMap, sceneStatusMap } from '@/shared/constants'
import type { Notices } from '@/shared/channels'
import { useStore } from '@/store'
import { useEventListener } from '@vueuse/core'
import { computed, onScopeDispose, ref, watch, type Ref } from 'vue'
import { activate, next, prev } from '../common/addin/messages'

/** A touch that moves no further is a tap, in pixels. */
const tapDistance = 5
const swipeDistance = 20

/** Lets the mouse and fingers reach the slide show through `area`, while the page's controls keep working. */
export function usePassThrough(area: Readonly<Ref<HTMLElement | null>>): void {
  const { state } = useStore()
  const { after } = useTimers()
  const { problemId } = useCurrentProblem()
  const isScreening = computed(() => state.addinStatus === AddinStatusMap.SCREENING)

  const setPointer = useClickThrough(area)
  const { press } = useClickGuard()
  /** The page has been touched since it opened. */
  const isTouchScreen = ref(false)
  let startX: number | undefined
  const isOnSlide = (event: TouchEvent) =>
    isScreening.value && !isPenetrate.value && event.target === area.value
  const xOf = (event: TouchEvent) => event.changedTouches[0]?.pageX ?? 0

  function handleDocumentPointerDown(event: TouchEvent): void {
    isTouchScreen.value = true
    if (isOnSlide(event)) startX = xOf(event)
  }

  function handleDocumentPointerUp(event: TouchEvent): void {
    if (!isOnSlide(event)) return
    const distance = startX === undefined ? 0 : xOf(event) - startX
    startX = undefined
    if (distance > swipeDistance) prev()
    else if (distance < -swipeDistance) next()
    else if (Math.abs(distance) <= tapDistance) {
      setPointer(event.changedTouches[0], 'tap')
      activate()
    }
  }

  /** A finger does not hover, so its tap on a control goes through the window and only the hook sees it. */
  function handleSystemMouseDown({ clientX, clientY }: Notices['mouse-down-point']): void {
    if (!isScreening.value) return
    // Looked up at the tap, so that a control counts that has just opened or moved.
    const target = document.elementFromPoint(clientX, clientY)
    if (!target || target === area.value) return
    press(target)
    setPointer({ clientX, clientY }, 'tap on a control')
    target.closest<HTMLElement>('.J_touch_btn, button')?.click()
  }

  useEventListener(document, 'touchstart', handleDocumentPointerDown, { capture: true, passive: true })
  useEventListener(document, 'touchend', handleDocumentPointerUp, { capture: true, passive: true })
  onScopeDispose(bridge.on('mouse-down-point', handleSystemMouseDown))

  const needsHook = computed(
    () =>
      bridge.platform === 'win32' &&
      isScreening.value &&
      (isTouchScreen.value || navigator.maxTouchPoints > 0),
  )
  watch(needsHook, isNeeded => bridge.send(isNeeded ? 'add-iohook' : 'stop-iohook'))

  function onSlideShown(): void {
    if (!isTouchScreen.value || !isScreening.value || state.scene !== sceneStatusMap.ADDINSCREENING) return
    // In WPS Office a tap on the send button would also turn the slide.
    if (problemId.value && state.exePresentation?.client === 'wps') {
      after(50, () => setPointer(undefined, 'problem slide'))
    } else {
      setPointer(corner, 'slide change')
    }
  }
  watch([() => state.slide?.id, problemId, () => state.scene], onSlideShown, { flush: 'post' })

  onScopeDispose(() => needsHook.value && bridge.send('stop-iohook'))
}
