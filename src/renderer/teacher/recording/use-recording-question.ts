/*
 * Decides once per lesson whether to offer a screen recording, and hands an accepted offer to the
 * recorder over the bus. A booked meeting of a free account passes a check of the computer, then
 * one of the screen permission, and then the choice of a screen. With several screens a page takes
 * over the choice; with one, a dialog starts the recording directly. The outcome is remembered in
 * local storage.
 */
import { API } from '@/renderer/common/api'
import { bridge } from '@/renderer/common/bridge'
import { callService } from '@/renderer/common/call-service'
import { eventBus } from '@/renderer/common/event-bus'
import { useLessonSession } from '@/renderer/features/lesson/lesson-session'
import { useOpenPage } from '@/renderer/features/lesson/use-open-page'
import { getScreenSources, sources } from '@/renderer/features/tencent-meeting/screen-sources'
import { useI18n } from '@/renderer/ui/i18n'
import { useOwnConfirm } from '@/renderer/ui/use-lumo-confirm'
import { ReservationType } from '@/shared/constants'
import { sameId } from '@/shared/records/id'
import { isFreeAccount } from '@/shared/tencent-meeting'
import { useStore } from '@/store'
import { readStored, writeStored } from './stored'

/** The service can't fetch a free account's meeting afterwards, so a booked lesson offers to record the screen. */
export function useRecordingQuestion() {
  const { state } = useStore()
  const { lessonId, whileInLesson, untilAnswered } = useLessonSession()
  const { t } = useI18n()
  const confirm = useOwnConfirm()
  const openPage = useOpenPage()
  /** A reconnect must not ask again while the question is open. */
  let isAsked = false

  /** True if the recording may go ahead. */
  async function checkSystemConfig(): Promise<boolean> {
    const system = await bridge.invoke('get-system-info').catch(() => undefined)
    // Without an answer about the system the recording goes ahead. Both limits must be met: memory
    // of 8000 with 2 processors still brings up the warning.
    if (!system || (system.memory >= 7000 && system.cpus.length >= 4)) return true
    return new Promise(resolve =>
      confirm({
        data: {
          title: t('teacher.NotRecommendedRecording'),
          message: t('teacher.LowSystemTodo'),
          confirmText: t('teacher.GiveUpRecording'),
          cancelText: t('teacher.StillRecording'),
          showCancel: true,
          noshadow: true,
        },
        // The buttons are reversed here: confirming gives the recording up, and cancelling goes on
        // with it.
        confirm: () => resolve(false),
        cancel: () => resolve(true),
      }),
    )
  }

  // A check that fails counts as granted, so it never brings up the permission notice.
  const checkAccessScreenSourceAuth = () =>
    bridge.invoke('check-media-access-permission', { type: 'screen' }).catch(() => 'granted')

  async function offerRecording(): Promise<void> {
    const texts = { title: t('teacher.LessonPlaybackRecording'), confirmText: t('common.finishok') }
    if ((await checkAccessScreenSourceAuth()) !== 'granted') {
      // Awaited, or the next question would replace it before it is read.
      const data = { ...texts, message: t('teacher.RecorderPermissionTips') }
      // The notice only informs. Once it is confirmed the offer goes on, whatever the permission.
      await new Promise<void>(resolve => confirm({ data, confirm: resolve }))
    }
    const screens = await whileInLesson(getScreenSources())
    // Without any screen neither branch runs, and nothing is offered.
    if (screens.length > 1) {
      sources.value = screens
      openPage({ name: 'screen-source' })
    } else if (screens[0]) {
      const val = { sourceId: screens[0].id }
      confirm({
        data: {
          ...texts,
          message: t('teacher.PlaybackRecordingTips'),
          cancelText: t('common.cancel'),
          showCancel: true,
        },
        confirm: () => eventBus.emit('TXMEET_RECORDER', { command: 'ReservationStart', val }),
      })
    }
  }

  async function recordReservationMeeting(): Promise<void> {
    if (isAsked || state.lesson?.reservationType !== ReservationType.MEETING) return
    if (sameId(readStored('LessonReservationRecorder')?.lessonId, lessonId.value)) return
    // Set before the first await, so that a second call during the request returns at once.
    isAsked = true
    try {
      const { data } = await untilAnswered(() =>
        callService('GET', API.get_meet_invitation, { lessonId: lessonId.value }),
      )
      // The order matters: the computer is checked, and its warning shown, only for a free
      // account's meeting.
      if (data && isFreeAccount(data) && (await checkSystemConfig())) await offerRecording()
    } catch (error) {
      console.error('[recordReservationMeeting] exception:%s', error)
    }
    // Also reached after an error or when no offer was needed. The key holds a single lesson, so
    // settling another one replaces it.
    writeStored('LessonReservationRecorder', { lessonId: lessonId.value, check: true })
  }

  return { recordReservationMeeting }
}
