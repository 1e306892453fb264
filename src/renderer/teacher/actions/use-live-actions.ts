import { useFailureToast } from '@/renderer/ui/use-failure-toast'
import { API } from '@/renderer/common/api'
import { bridge } from '@/renderer/common/bridge'
import { callService } from '@/renderer/common/call-service'
import { eventBus } from '@/renderer/common/event-bus'
import { indexIpc } from '@/renderer/common/index-ipc'
import { useLessonSession } from '@/renderer/features/lesson/lesson-session'
import { useLeftLive } from '@/renderer/features/live/left-live'
import { lessonCommand } from '@/renderer/features/presenter/lesson-commands'
import { useI18n } from '@/renderer/ui/i18n'
import { useOwnConfirm, type DialogData } from '@/renderer/ui/use-lumo-confirm'
import { LiveMediaType, LiveStatus } from '@/shared/constants'
import { sameId, type Id } from '@/shared/records/id'
import { useStore } from '@/store'
import { nextTick, ref, watch } from 'vue'
import { useOnAir } from '../common/on-air'
import { useQuestion } from '@/renderer/ui/use-question'

const audioSettings = { id: 303 }

/** Starts a live broadcast, offers to restart a broken one, and ends a push to an outside address. */
export function useLiveActions() {
  const onAir = useOnAir()
  const { state, dispatch } = useStore()
  const { lessonId, onMessages, showLoadingDuring, whileInLesson, untilAnswered } = useLessonSession()
  const { t } = useI18n()
  const showFailure = useFailureToast()
  const askQuestion = useQuestion()
  const ask = useOwnConfirm()
  const visiblePublishAddress = ref(false)
  /** The outside tool keeps pushing while the teacher is away from the lesson, so its live can be ended later. */
  const pushLive = useLeftLive('PushUrlLive')
  const ownLive = useLeftLive('OpenLive')

  async function handleStartLive(streamType: LiveMediaType): Promise<void> {
    if (!onAir.start('live')) return
    const answer = whileInLesson(Promise.resolve(lessonCommand('getLiveParams')?.()))
    const params = await showLoadingDuring(answer, t('live.TurningOnLive')).catch(error =>
      console.error('[handleStartLive] exception:%s', error),
    )
    if (!params || onAir.current !== 'starting live') return onAir.end('starting live')
    const watermark = params.watermark ?? null
    dispatch('live/setLiveParams', { ...params, watermark, streamType, liveStatus: LiveStatus.INIT })
    await nextTick()
    dispatch('live/setEnableLive', true)
  }

  function offerRestart(streamType: LiveMediaType | '' | undefined, data: DialogData): void {
    ask({ data, confirm: () => streamType && void handleStartLive(streamType) })
  }

  eventBus.handle('LIVE_SETTING', {
    NetErrorConfirm: ({ liveParams }) =>
      offerRestart(liveParams.streamType, {
        title: t('live.NetworkAnomaly'),
        message: t('live.NetworkAnomalyTip'),
        confirmText: t('live.StartLive'),
        showCancel: true,
        cancelText: t('common.cancel'),
      }),
    PUBLICATIONErrorConfirm: ({ liveParams }) =>
      offerRestart(liveParams.streamType, {
        title: t('live.LiveInterrupted'),
        message: t('live.LiveInterruptedTip'),
        confirmText: t('common.confirm'),
        showCancel: false,
      }),
  })

  function handleVisibleLivePreview(): void {
    const { streamType } = state.live.liveParams
    if (streamType === LiveMediaType.VIDEO) eventBus.emit('LIVE_SETTING', { command: 'OpenLiveSetting' })
    if (streamType === LiveMediaType.AUDIO)
      indexIpc.openSetting({ router: 'regular-set', query: audioSettings })
  }

  function handleVisiblePublishAddress(flag: boolean): void {
    // On Windows it is reached through the live options, which have checked already.
    if (flag && bridge.platform === 'darwin' && !onAir.mayStart()) return
    visiblePublishAddress.value = flag
  }

  function forgetPushLive(): void {
    pushLive.value = null
    onAir.setElsewhere('outside', false)
  }

  /** One that is over must not show even for a moment. */
  async function checkPushLive(): Promise<void> {
    const { lessonId: leftIn, liveId } = pushLive.value ?? {}
    if (!liveId || !sameId(leftIn, lessonId.value)) return
    const reply = await untilAnswered(() =>
      callService('GET', API.student.get_live_info, { live_id: liveId }),
    )
    if (!sameId(liveId, pushLive.value?.liveId)) return
    if (reply.ok && !reply.data) forgetPushLive()
    else onAir.setElsewhere('outside', true)
  }
  // The service may tell of the teacher's own before it answers the start.
  watch(ownLive, own => void (own && sameId(own.liveId, pushLive.value?.liveId) && forgetPushLive()))

  onMessages({
    /**
     * An outside tool keeps pushing while the teacher is away, and when a colleague takes the lesson over. The service need
     * not tell a presenter. What the director sends is not the teacher's.
     */
    hello({ liveid }) {
      if (liveid && !state.lesson?.hasLiveCaster && !sameId(liveid, ownLive.value?.liveId))
        pushLive.value = { lessonId: lessonId.value, liveId: liveid }
      void checkPushLive()
    },
    /** It doesn't name the live, and may be late: it also comes for one whose place the outside live has taken. */
    endlive: () => void checkPushLive(),
  })

  let ending: Promise<void> | undefined
  async function endPushUrlLive(): Promise<void> {
    const { liveId = '' } = pushLive.value ?? {}
    // The class may see nothing more, and only the reply was lost. So this goes on until there is one.
    const reply = await untilAnswered(async () => {
      const answer = await callService('POST', API.teacher.stop_live, { liveId })
      if (!answer.ok) {
        console.error('endPushUrlLive:', answer.message)
        showFailure(answer)
      }
      return answer
    })
    // The service no longer knows a live that it refuses to end. Keeping it would block every other one.
    if (!reply.ok && reply.reason !== 'refused') return
    forgetPushLive()
  }

  return {
    visiblePublishAddress,
    handleStartLive,
    handleVisibleLivePreview,
    handleVisiblePublishAddress,
    handleEndPushUrlLive: () =>
      askQuestion(
        t('teacher.confirmendlive'),
        () => void (ending ??= endPushUrlLive().finally(() => (ending = undefined))),
      ),
    setPushLiveId: (liveId: Id) => void (pushLive.value = { lessonId: lessonId.value, liveId }),
  }
}
