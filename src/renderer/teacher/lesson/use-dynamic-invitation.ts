import { getDynamicInvitation, type Invitation } from '@/renderer/common/lesson/lesson-calls'
import { cancelRequests, isCancelled } from '@/renderer/common/request'
import { AddinStatusMap, LessonAllStatus, qrCodeCountDown as seconds } from '@/shared/constants'
import { useStore } from '@/store'
import { computed, onBeforeUnmount, ref, watch } from 'vue'
import { useRoute } from 'vue-router'
import { changeLesson } from '../common/change-lesson'
import type { Visit } from './use-visit'

const waitingRoom: readonly number[] = [
  LessonAllStatus.waiting,
  LessonAllStatus.canStartLesson,
  LessonAllStatus.qr,
]
const addinWaitingRoom: readonly number[] = [AddinStatusMap.INIT, AddinStatusMap.QR]

/** A lesson whose QR code can't be passed on: it changes every few seconds, as long as it can be seen. */
export function useDynamicInvitation(visit: Visit) {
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
    stopRefreshing()
    // The slide show may have begun while the service was asked.
    if (!needRefreshQRCode.value) return
    timer = window.setInterval(() => {
      if (--qrCodeCountDown.value > 0) return
      stopRefreshing()
      void refresh()
    }, 1000)
  }

  async function refresh(): Promise<void> {
    const invitation = await fetchInvitation()
    if (invitation) void changeLesson({ qrImage: invitation.qrImage })
  }

  /** Nothing when the service gives none. Unless it refuses, the next one is fetched by itself. */
  async function fetchInvitation(): Promise<Invitation | undefined> {
    try {
      const reply = await visit.during(getDynamicInvitation())
      if (reply?.code !== 0 || !reply.data) return undefined
      const { qrContent } = reply.data
      const qrImage = await visit.during(drawQrCode(qrContent))
      handleRefreshQRCode()
      return { qrContent, qrImage, inviteCode: '' }
    } catch (error) {
      if (isCancelled(error)) return void console.log('[getDynamicInvitation] cancelled')
      console.error('[getDynamicInvitation] exception:%s', error)
      handleRefreshQRCode()
      return undefined
    }
  }

  watch(needRefreshQRCode, needed => {
    stopRefreshing()
    if (needed && state.lesson?.qrCodeState) void refresh()
  })
  onBeforeUnmount(() => {
    cancelRequests()
    stopRefreshing()
  })

  return { qrCodeCountDown, needRefreshQRCode, fetchInvitation }
}

async function drawQrCode(text: string): Promise<string> {
  const { toDataURL } = await import('qrcode')
  return toDataURL(text, {
    type: 'image/jpeg',
    errorCorrectionLevel: 'H',
    rendererOpts: { quality: 0.8 },
    margin: 3,
    // Sharp on a big screen. Each module covers whole blocks of the JPEG, which keep their edges and cost little.
    scale: 16,
  })
}
