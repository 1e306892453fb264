import { bridge } from '@/renderer/common/bridge'
import { useTimers } from '@/renderer/common/use-timers'
import { useLessonExit } from '@/renderer/features/lesson/lesson-exit'
import type { FromAddin } from '@/shared/addin-messages'
import { AddinStatusMap, LessonAllStatus, SharedDesktopChoice } from '@/shared/constants'
import { useStore } from '@/store'
import { onBeforeUnmount, onMounted, ref } from 'vue'
import { currentShow, showWinTop } from '../common/addin/messages'
import { useAddinMessages } from '../common/addin/use-addin-messages'
import { takeProjector } from '../common/projector'
import type { ShowPlace } from './shows'

type Begin = FromAddin<'beginslideshow'>

/** Lays the window over a slide show that has begun. On a shared computer the teacher first confirms the account. */
export function useShowStart(signOut: () => Promise<void>) {
  const { state, dispatch } = useStore()
  const { after } = useTimers()
  const { leaveShowAlone } = useLessonExit()
  /** The shared-desktop dialog is shown. */
  const isShareddesctop = ref(false)
  let hasCoveredShow = false

  /** Returns false if the add-in has not said where its show is. */
  function moveToShow({ left, top }: Partial<Begin>): boolean {
    if (left == null && top == null) return false
    bridge.send('move-external-screen', { left: left ?? 0, top: top ?? 0 })
    return true
  }

  function coverShow(place: ShowPlace): void {
    if (moveToShow(place)) after(100, () => state.visibleAddin && bridge.send('teacher-main-show'))
    else bridge.send('teacher-main-show')
  }

  function coverBegunShow(message: Begin): void {
    hasCoveredShow = true
    coverShow(message)
    dispatch('setLessonStatus', LessonAllStatus.waiting)
    // Until the add-in names the new show's.
    dispatch('setPresentation', null)
    if (state.visibleAddin) dispatch('setAddinStatus', AddinStatusMap.INIT)
    else dispatch('setVisibleAddin', true)

    if (!state.normalSet.shareddesktop || !message.sv) return showpresasyncHandle(message)
    showWinTop()
    isShareddesctop.value = true
  }

  function showpresasyncHandle(message: Partial<Begin> = {}): void {
    after(20, () => {
      if (!state.visibleAddin) return
      dispatch('sendAddinMsg', { op: 'showpresasync', hwndExe: state.handle })
      showWinTop()
      moveToShow(message)
    })
  }

  async function shareddesktopHandle({ type }: { type: SharedDesktopChoice }): Promise<void> {
    isShareddesctop.value = false
    if (type === SharedDesktopChoice.CONFIRM) return showpresasyncHandle()
    const isWithout = type === SharedDesktopChoice.WITHOUT
    bridge.send('set-always-top', { alwaysOnTop: false })
    dispatch('sendAddinMsg', { op: 'endshow', ...currentShow(), ...(isWithout && { cleardataonly: true }) })
    // Over a paused show, its end leaves the window alone.
    if (type === SharedDesktopChoice.CLOSE) bridge.send('teacher-quit-lesson', { minimize: true })
    if (isWithout) {
      bridge.send('toggle-full-screen', false)
      dispatch('setAddinStatus', AddinStatusMap.QUIT)
      bridge.send('win-close', {})
      // A lesson that stays open would record the show and let its class comment on it.
      void leaveShowAlone()
    }
    if (type !== SharedDesktopChoice.SWITCH) return
    await signOut()
    bridge.send('show-main-window')
    setTimeout(() => dispatch('sendAddinMsg', { op: 'login', hwnd: state.handle }), 150)
  }

  useAddinMessages({
    beginslideshow: message => takeProjector('addin', () => coverBegunShow(message)),
  })
  // It began while no lesson's page was there to hear of it.
  onMounted(() => state.addinMsg?.op === 'beginslideshow' && dispatch('setAddinMsg', state.addinMsg))

  // The next page must not stay in full screen above everything else.
  onBeforeUnmount(() => {
    if (!hasCoveredShow) return
    bridge.send('set-always-top', { alwaysOnTop: false })
    bridge.send('toggle-full-screen', false)
  })

  return { isShareddesctop, shareddesktopHandle, coverShow, moveToShow }
}
