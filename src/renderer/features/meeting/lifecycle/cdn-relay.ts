/*
 * Asks the service for a live stream and has the engine push the room to its address. `isWanted`
 * tells whether the relay should run, and `live` holds the stream that still has to be ended at
 * the service. The request may outlast the wish for it, so `getLiveURL` checks `isWanted` before
 * asking and again after the answer.
 */
import { API } from '@/renderer/common/api'
import { callService } from '@/renderer/common/call-service'
import { useTimers } from '@/renderer/common/use-timers'
import { useI18n } from '@/renderer/ui/i18n'
import { useOwnConfirm } from '@/renderer/ui/use-lumo-confirm'
import type { Id } from '@/shared/records/id'
import { useStore } from '@/store'
import { trtcEngine } from '../engine/trtc-engine'
import { logged } from './meeting-calls'

const maxRetries = 10
const noAddress = -40877

/** The relay of a TRTC meeting to the address from which the service records the playback. */
export function useCdnRelay() {
  const { state } = useStore()
  const { t } = useI18n()
  const { after } = useTimers()
  const confirm = useOwnConfirm()
  let live: { liveId: Id; rtmpUrl: string } | undefined
  let emptyUrlRetryTime = 0
  let isWanted = false

  function startRelay(): void {
    if (isWanted) return
    isWanted = true
    void getLiveURL()
  }

  async function getLiveURL(): Promise<void> {
    if (!isWanted) return
    const reply = await logged('getLiveURL', callService('POST', API.teacher.create_rtmp))
    if (reply.ok) {
      // Kept even if the relay was ended meanwhile, because `endLive` needs the id to close what
      // the service has just opened.
      live = reply.data
      if (isWanted) handlePushCDN()
      else await endLive()
    } else if (isWanted && reply.isNetworkError) {
      // Only network errors are tried again, 3 s apart. The first request and ten retries may
      // fail; the eleventh failure is shown to the user.
      if (emptyUrlRetryTime >= maxRetries) return handleRecordError(noAddress)
      emptyUrlRetryTime++
      after(3000, () => void getLiveURL())
    }
  }

  function handlePushCDN(): void {
    // The method is optional in `TrtcEngine`; an engine without it skips the push.
    if (live?.rtmpUrl) trtcEngine.value?.startPublishCDNStream?.(live.rtmpUrl)
  }

  /** Does nothing if no relay runs. */
  async function endPushCDN(): Promise<void> {
    isWanted = false
    if (live) trtcEngine.value?.stopPublishCDNStream?.()
    await endLive()
  }

  async function endLive(): Promise<void> {
    if (!live) return
    const { liveId } = live
    // Cleared before the request, so a second call during the wait does not end the same stream
    // twice.
    live = undefined
    await logged('endLive', callService('POST', API.teacher.stop_live, { liveId, noPush: true }))
  }

  function handleRecordError(errorCode: number): void {
    const { channel: roomId, appId: appid } = state.meeting
    console.error('createRtmp Error:', { errorCode, roomId, appid })
    confirm({
      data: {
        title: t('meeting.recordingfailed'),
        message: t('meeting.recorderror', { errCode: errorCode }),
        confirmText: t('teacher.iknown'),
        showCancel: false,
        showClose: true,
        isWarning: true,
      },
    })
  }

  return { startRelay, endPushCDN }
}
