import { API } from '@/renderer/common/api'
import { bridge } from '@/renderer/common/bridge'
import { callService } from '@/renderer/common/call-service'
import { sleep } from '@/renderer/common/common-utils'
import { eventBus } from '@/renderer/common/event-bus'
import { useTimers } from '@/renderer/common/use-timers'
import { useLeftLive } from '@/renderer/features/live/left-live'
import { useI18n } from '@/renderer/ui/i18n'
import { useFailureToast } from '@/renderer/ui/use-failure-toast'
import { useOwnConfirm } from '@/renderer/ui/use-lumo-confirm'
import { LiveMediaType, LiveStatus } from '@/shared/constants'
import { sameId, type Id } from '@/shared/records/id'
import { useStore } from '@/store'
import { onBeforeUnmount, watch } from 'vue'
import { useOnAir } from '../../common/on-air'

function closeLiveWindows(): void {
  bridge.send('close-live-avatar')
  bridge.send('close-live-preview')
}

/** Imported here, so that a lesson without a live does not load the engine. */
async function destroyEngine(): Promise<void> {
  const engine = (await import('@/renderer/features/live/engine/varizada-live')).varizadaLive.value
  engine?.stopPush()
  setTimeout(() => engine?.destroy())
}

/** Ends the running live: for the teacher's button, for the command "EndLive", and when the page goes. */
export function useEndLive() {
  const { state, dispatch } = useStore()
  const onAir = useOnAir()
  const { t } = useI18n()
  const { after } = useTimers()
  const showFailure = useFailureToast()
  const ask = useOwnConfirm()
  const runningId = () => state.live.liveInfo?.liveId

  const openLive = useLeftLive('OpenLive')
  watch(runningId, liveId => {
    const { lesson } = state
    if (liveId && lesson) openLive.value = { lessonId: lesson.lessonId, liveId }
  })

  async function tellService(liveId: Id, { retry = false } = {}) {
    const reply = await callService('POST', API.teacher.new_stop_live, { liveId }, { timeout: 10_000 })
    if (!reply.ok) {
      console.error('endLive:', reply.message)
      if (retry && reply.isTemporary) after(5000, () => void tellService(liveId, { retry }))
    } else if (sameId(openLive.value?.liveId, liveId)) openLive.value = null
    return reply
  }

  function stopEngine(): void {
    const wasVideo = state.live.liveParams.streamType === LiveMediaType.VIDEO
    dispatch('live/setLiveParams', {
      liveStatus: LiveStatus.LIVESTOP,
      startTime: null,
      streamType: '',
      watermark: null,
      networkQuality: null,
      CPU: null,
      bitrate: null,
      frameRate: null,
    })
    dispatch('live/setCurrSlide', null)
    dispatch('live/setLiveInfo', null)
    if (wasVideo) {
      closeLiveWindows()
      dispatch('live/setResources', [])
    }
    void destroyEngine()
  }

  function finish(liveId: Id): void {
    if (runningId() !== liveId) return
    stopEngine()
    eventBus.emit('LIVE_SETTING', { command: 'ChangeLoadingMsg', val: { msg: t('teacher.liveended') } })
    onAir.end('live')
  }

  /** If the service refuses, the live goes on and the teacher can try again. */
  async function endLive(): Promise<void> {
    const liveId = runningId()
    if (!liveId) return
    const reply = await tellService(liveId)
    if (reply.ok) return finish(liveId)
    showFailure(reply)
  }

  /** For a push that has failed and a teacher who has gone: it stops whatever the service answers, and however late. */
  async function abortLive(): Promise<void> {
    const liveId = runningId()
    if (!liveId) return
    const told = tellService(liveId, { retry: true })
    finish(liveId)
    await Promise.race([told, sleep(1000)])
  }
  const abort = () => void abortLive()
  eventBus.handle('LIVE_SETTING', { EndLive: abort, QuitLive: abort })

  function tellInterrupted(message: string): void {
    const data = { title: t('live.LiveInterrupted'), message, showCancel: false }
    ask({ data: { ...data, confirmText: t('common.confirm') } })
  }

  onAir.onEnd(reason => {
    if (!runningId()) {
      // The dialog that starts one has the camera on too. While it still loads, it can't hear this.
      eventBus.emit('LIVE_SETTING', { command: 'CloseLive' })
      return dispatch('live/setEnableLive', false)
    }
    if (reason === 'slept') tellInterrupted(t('live.LiveEndedBySleep'))
    // It is read once the window is back.
    if (reason === 'hidden') tellInterrupted(t('live.LiveEndedByClosing'))
    return abortLive()
  })

  // A plain route change runs no leave steps.
  onBeforeUnmount(() => {
    const liveId = runningId()
    if (!liveId) return
    void tellService(liveId)
    stopEngine()
  })

  /** On entering a lesson: nothing pushes to a live that was left behind, but the class still waits for it. */
  async function endLeftLive(lessonId: Id): Promise<void> {
    const left = openLive.value
    if (!left || !sameId(left.lessonId, lessonId) || runningId()) return
    closeLiveWindows()
    tellInterrupted(t('live.LiveInterruptedAbnormalTip'))
    await tellService(left.liveId, { retry: true })
  }

  return { endLive, endLeftLive }
}
