import { API } from '@/renderer/common/api'
import { callService, type CallResult } from '@/renderer/common/call-service'
import { sleep } from '@/renderer/common/common-utils'
import { eventBus } from '@/renderer/common/event-bus'
import { untilAnswered } from '@/renderer/common/until-answered'
import { useTimers } from '@/renderer/common/use-timers'
import { varizadaLive } from '@/renderer/features/live/engine/varizada-live'
import { encoderPreset, liveConfig } from '@/renderer/features/live/source-config'
import { useI18n } from '@/renderer/ui/i18n'
import { useLumoConfirm, useOwnConfirm } from '@/renderer/ui/use-lumo-confirm'
import { useToast } from '@/renderer/ui/use-toast'
import { LessonType, LiveMediaType, LiveStatus } from '@/shared/constants'
import { PushStreamState } from '@/shared/live-engine'
import { useStore } from '@/store'
import { until } from '@vueuse/core'
import { onBeforeUnmount, ref } from 'vue'
import { useOnAir } from '../../common/on-air'

const pushTimeout = 30_000
/** A live starts late rather than without its options, but not later than this. */
const saveTimeout = 10_000
const networkFailure = '确认网路是否正常，请稍后重试'

interface StartHost {
  streamType: LiveMediaType
  /** Gives the service the live's options, such as whether the replay is hidden. Never rejects. */
  saveLiveConfig: () => Promise<CallResult<unknown>>
  /** Gives up: destroys the engine and removes the dialog. Also runs if the dialog goes without a live. */
  handleClose: () => void
  /** False: the live is recorded for the replay only. */
  wsPush?: () => boolean
  /** The live runs, and the dialog is about to go. */
  onStarted?: () => void
}

/** The start of a video or audio live: get an address, push to it, and once the stream arrives, tell the service. */
export function useLiveStart({ streamType, saveLiveConfig, handleClose, wsPush, onStarted }: StartHost) {
  const { state, dispatch } = useStore()
  const onAir = useOnAir()
  const { t } = useI18n()
  const { after } = useTimers()
  const toast = useToast()
  const ask = useOwnConfirm()
  const tell = useLumoConfirm()
  const isVideo = streamType === LiveMediaType.VIDEO
  const liveType = isVideo ? 2 : 1

  const visibleLoading = ref(false)
  let isPending = false
  let isLive = false
  let isMounted = true
  /** Set while a push is under way of which the service has not been told. */
  let pushRecord: { stream: string; pushUrl: string } | undefined
  let cancelPushWait = () => {}
  let saving: Promise<boolean> | undefined
  /** The push broke for good, perhaps while the service was being told of it. */
  let hasPushFailed = false
  eventBus.handle('LIVE_SETTING', {
    PushStreamError: ({ state: pushState }) => (hasPushFailed ||= pushState === PushStreamState.FAILED),
  })

  const isClosed = () => !isMounted || !state.live.enableLive

  function endAttempt(message?: string): void {
    if (message) toast({ message, type: 'error' })
    isPending = false
    visibleLoading.value = false
  }

  async function getLivePushUrl() {
    const reply = await callService(
      'POST',
      API.teacher.get_live_push_url,
      { liveType },
      { timeout: pushTimeout },
    )
    if (!reply.ok) console.error('getLivePushUrl:', reply.message)
    return reply.data
  }

  const saveOptions = async () => (await saveLiveConfig()).ok || (await saveLiveConfig()).ok

  async function handleStartLive(): Promise<void> {
    if (isPending || isLive) return
    isPending = visibleLoading.value = true
    pushRecord = undefined
    if (isVideo) varizadaLive.value?.setVideoEncoderConfiguration(encoderPreset())
    saving = saveOptions()
    const record = await getLivePushUrl()
    if (isClosed()) return
    if (!record) return endAttempt(networkFailure)

    dispatch('live/setLiveInfo', record)
    hasPushFailed = false
    if (varizadaLive.value?.startPush(record) !== 0) return endAttempt('开播失败')
    pushRecord = record
    cancelPushWait = after(pushTimeout, giveUp)
  }

  /** A push that got through after this would start a live that the dialog's button then destroys. */
  function giveUp(): void {
    pushRecord = undefined
    varizadaLive.value?.stopPush()
    endAttempt()
    const data = {
      title: t('live.LiveLaunchFailed'),
      message: t('live.LiveLaunchFailedTip'),
      showCancel: false,
      confirmText: t('common.confirm'),
    }
    ask({ data, confirm: handleClose })
  }

  async function startLive({ stream, pushUrl }: NonNullable<typeof pushRecord>) {
    const address = stream && pushUrl ? { stream, pushUrl } : {}
    const body = { liveType, wsPush: wsPush?.() ?? true, ...address } as const
    const start = () => callService('POST', API.teacher.new_start_live, body)
    const giveUpAt = Date.now() + pushTimeout
    let reply = await start()
    // The class may be watching already, and only the answer was lost. The line can take a while to come back.
    for (let isLast = false; !reply.ok && reply.isTemporary && !isLast;) {
      isLast = Date.now() > giveUpAt
      await sleep(1000)
      if (!isMounted) {
        // It is asked for only to be ended. The next live does that too, and would itself be ended by this one.
        await until(() => onAir.current !== 'starting live').toBe(true)
        if (onAir.current === 'live') break
      }
      reply = await start()
    }
    if (!reply.ok) console.error('startLive:', reply.message)
    return reply.data
  }

  async function onLocalPushStreamSuccess(): Promise<void> {
    const record = pushRecord
    if (!record) return
    pushRecord = undefined
    cancelPushWait()
    isPending = visibleLoading.value = true

    const isSaved = await Promise.race([saving, sleep(saveTimeout)])
    const live = isClosed() ? undefined : await startLive(record)
    if (isClosed() || hasPushFailed) {
      // The class must not wait for a stream that has ended.
      if (live)
        void untilAnswered(() => callService('POST', API.teacher.new_stop_live, { liveId: live.liveId }))
      return isClosed() ? undefined : endAttempt(networkFailure)
    }
    if (!live) return endAttempt(networkFailure)

    isLive = true
    const { microphone, camera, speaker, screen } = liveConfig()
    dispatch('live/setLiveInfo', { ...record, ...live })
    dispatch('live/setLiveParams', {
      microphone,
      camera,
      speaker,
      ...(isVideo && { screen }),
      liveStatus: LiveStatus.LIVING,
      startTime: Date.now(),
      break: false,
    })
    // The dialog carries out the engine's commands until the bar's live panels appear.
    onAir.begin('live')
    await until(() => state.lesson?.type).toBe(LessonType.LIVE, { timeout: 1000 })
    onStarted?.()
    dispatch('live/setEnableLive', false)
    endAttempt()
    // Perhaps only because the last live ended so.
    if (!microphone.enable || !microphone.canEnable)
      toast({ message: t('live.StartedMuted'), type: 'warning', duration: 5000 })
    if (isSaved) return
    const data = {
      message: t('live.HidePlaybackNotSaved'),
      showCancel: false,
      confirmText: t('teacher.iknown'),
    }
    tell({ data: { title: t('common.prompt'), ...data } })
  }

  // The lesson page can go without a word to the dialog, for instance on a take-over.
  onBeforeUnmount(() => {
    isMounted = false
    if (!isLive && state.live.enableLive) handleClose()
    onAir.end('starting live')
  })

  return { visibleLoading, handleStartLive, onLocalPushStreamSuccess }
}
