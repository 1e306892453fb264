/*
 * Turns the waiting room's actions into store dispatches, add-in messages and calls on the current
 * slide source. `handleEnter` is the shared way into the show: the small QR code and the delayed
 * automatic start both go through it. A watcher on the lesson status arranges that delayed start
 * and announces the QR code once. The mount hooks report `lumopadactive` while the add-in is in
 * its QR state.
 */
import { bridge } from '@/renderer/common/bridge'
import { useTimers } from '@/renderer/common/use-timers'
import { useLessonSession } from '@/renderer/features/lesson/lesson-session'
import { currentSource } from '@/renderer/features/slides/presentation-source'
import { useSlideNavigation } from '@/renderer/features/slides/slide-navigation'
import { AddinStatusMap, LessonAllStatus } from '@/shared/constants'
import { useStore } from '@/store'
import { refAutoReset } from '@vueuse/core'
import { computed, onBeforeUnmount, onMounted, watch } from 'vue'
import { endshow } from '../../common/addin/messages'

const autoEnterDelay = bridge.platform === 'darwin' ? 5000 : 3000

/** Starts, continues and closes the show from the waiting room. The scenes follow from the store. */
export function useLessonStatus() {
  const { state, dispatch } = useStore()
  const { lessonId, send } = useLessonSession()
  const { showProsentation } = useSlideNavigation()
  const { after } = useTimers()
  // Depends on the numeric order of the statuses: each value from `canStartLesson` upwards counts
  // as ready.
  const isReady = computed(() => state.lessonStatus >= LessonAllStatus.canStartLesson)
  const hasMaterial = computed(() => state.visibleAddin || state.visibleLesson)
  // Falls back to false one second after it is set, so a second click within that second is
  // ignored.
  const pending = refAutoReset(false, 1000)
  let hasSendQRcode = false

  const leaveQRFullScreen = () => dispatch('setQRFullScreen', false)
  const setLumopadActive = (active: boolean) => dispatch('sendAddinMsg', { op: 'lumopadactive', active })
  const isAddinWaiting = () => state.visibleAddin && state.addinStatus === AddinStatusMap.QR

  function handleEnter(): void {
    if (!isReady.value || pending.value) return
    pending.value = true
    leaveQRFullScreen()
    if (state.visibleAddin) dispatch('sendAddinMsg', { op: 'tryshowpresentation', lessonId: lessonId.value })
    // Entering full screen announces the show by itself.
    if (state.fullscreen) showProsentation()
    if (state.visibleLesson) currentSource()?.handleFullscreen?.()
    console.log('开始尝试放映')
  }

  function handleClosed(): void {
    leaveQRFullScreen()
    // The add-in takes precedence when both kinds of material are flagged visible.
    if (state.visibleAddin) {
      endshow()
      dispatch('setAddinStatus', AddinStatusMap.QUIT)
    } else if (state.visibleLesson) {
      const view = currentSource()
      // Only a lesson still in `waiting` uses the source's own closing handler, if it has one.
      // Otherwise its show is ended.
      if (view?.handleClosedLesson && state.lessonStatus === LessonAllStatus.waiting)
        view.handleClosedLesson()
      else view?.endshow()
    }
  }

  /** Keeps a small QR code on screen for latecomers. */
  function handleVisibleSmallQr(): void {
    // Waits for the next frame, so it takes effect after the dispatches below. With the code in
    // full screen, the first call only shrinks it and starts no show.
    requestAnimationFrame(() => dispatch('setVisibleQR', true))
    if (state.QRFullScreen) leaveQRFullScreen()
    else if (hasMaterial.value) handleEnter()
  }

  function handleVisileQr(): void {
    dispatch('setAddinStatus', AddinStatusMap.QR)
    setLumopadActive(true)
  }

  watch(
    () => state.lessonStatus,
    status => {
      if (status !== LessonAllStatus.canStartLesson && status !== LessonAllStatus.lessoning) return
      const isPreparing = () => state.addinStatus === AddinStatusMap.INIT
      // Checked again after the delay, because the add-in may have left INIT meanwhile. The start
      // is then dropped.
      if (isPreparing()) after(autoEnterDelay, () => isPreparing() && handleEnter())
      // Goes out for the first of the two statuses only; moving on from `canStartLesson` to
      // `lessoning` does not repeat it.
      if (!hasSendQRcode) send('qrcodezoomed', { qrcode: 99 })
      hasSendQRcode = true
    },
  )
  onMounted(() => isAddinWaiting() && setLumopadActive(true))
  onBeforeUnmount(() => isAddinWaiting() && setLumopadActive(false))

  return { isReady, hasMaterial, handleEnter, handleClosed, handleVisibleSmallQr, handleVisileQr }
}
