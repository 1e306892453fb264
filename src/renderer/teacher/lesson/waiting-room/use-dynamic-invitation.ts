/*
 * Fetches a new QR image whenever a countdown runs out, as long as some view needs the code. The
 * loop goes from `refresh` to `handleRefreshQRCode` to the interval, which calls `refresh` again
 * at zero, so a countdown begins only after the answer is in. Becoming ready in a lesson starts
 * with a countdown, whereas a code that comes into view is fetched at once. Both entries require
 * the lesson's `qrCodeState`.
 */
import { CallFailure } from '@/renderer/common/call-service'
import { cancelRequests } from '@/renderer/common/request'
import { changeLesson } from '@/renderer/features/lesson/change-lesson'
import { getDynamicInvitation } from '@/renderer/features/lesson/lesson-calls'
import { useLessonSession } from '@/renderer/features/lesson/lesson-session'
import { AddinStatusMap, LessonAllStatus, qrCodeCountDown as seconds } from '@/shared/constants'
import { useStore } from '@/store'
import { computed, onBeforeUnmount, ref, watch } from 'vue'
import { useRoute } from 'vue-router'

const waitingRoom: readonly number[] = [
  LessonAllStatus.waiting,
  LessonAllStatus.canStartLesson,
  LessonAllStatus.qr,
]
const addinWaitingRoom: readonly number[] = [AddinStatusMap.INIT, AddinStatusMap.QR]

/** Replaces a dynamic QR code every few seconds while it is visible, so that it can't be passed on. */
export function useDynamicInvitation() {
  const { onReady, onLeave, whileInLesson } = useLessonSession()
  const { state } = useStore()
  const route = useRoute()
  const qrCodeCountDown = ref<number>(seconds)
  let timer: number | undefined

  const noPPT = computed(
    () =>
      !state.pdfURL &&
      !state.visibleWPS &&
      !state.visibleCollection &&
      state.addinStatus !== AddinStatusMap.SCREENING,
  )
  // `noPPT` guards only the first group, the page-bound views. The conditions after it hold even
  // while slides or other material are open.
  const needRefreshQRCode = computed(
    () =>
      (noPPT.value &&
        ((route.name === 'teacher' && !state.visibleRollcall && !state.menuVisible) ||
          (route.name === 'tboard' && state.isSmallWindow) ||
          state.isSmallRollcall)) ||
      state.visibleQR ||
      state.QRFullScreen ||
      waitingRoom.includes(state.lessonStatus) ||
      addinWaitingRoom.includes(state.addinStatus),
  )

  function stopRefreshing(): void {
    window.clearInterval(timer)
    qrCodeCountDown.value = seconds
  }

  function handleRefreshQRCode(): void {
    // Clearing first means that a second call replaces the running interval instead of leaving two
    // of them counting the same ref.
    stopRefreshing()
    // The slide show may have started during the request.
    if (!needRefreshQRCode.value) return
    timer = window.setInterval(() => {
      // Counting from 3, the ticks leave 2, 1 and 0, and the third one sends the request.
      if (--qrCodeCountDown.value > 0) return
      stopRefreshing()
      void refresh()
    }, 1000)
  }

  /** A failure is retried after the next countdown; a refusal ends the cycle. */
  async function refresh(): Promise<void> {
    try {
      const invitation = await whileInLesson(getDynamicInvitation())
      if (!invitation) return
      void changeLesson({ qrImage: invitation.qrImage })
    } catch (error) {
      // Returns before the restart at the end, so a cancelled request sets no new timer. Other
      // errors fall through to it.
      if (error instanceof CallFailure && error.reason === 'cancelled')
        return console.log('[getDynamicInvitation] cancelled')
      console.error('[getDynamicInvitation] exception:%s', error)
    }
    handleRefreshQRCode()
  }

  onReady(lesson => {
    if (lesson.qrCodeState) handleRefreshQRCode()
  })
  onLeave(stopRefreshing)
  watch(needRefreshQRCode, needed => {
    // Runs for both directions of the change, so the countdown is back at its full value even when
    // the code is hidden.
    stopRefreshing()
    if (needed && state.lesson?.qrCodeState) void refresh()
  })
  onBeforeUnmount(() => {
    cancelRequests()
    stopRefreshing()
  })

  return { qrCodeCountDown, needRefreshQRCode }
}
