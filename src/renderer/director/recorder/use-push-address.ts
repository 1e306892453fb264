import { API } from '@/renderer/common/api'
import { callService } from '@/renderer/common/call-service'
import { untilAnswered } from '@/renderer/common/until-answered'
import type { Id } from '@/shared/records/id'
import { useStore } from '@/store'

const maxRetries = 3
const retryDelay = 3000

/** Ends early when the signal aborts. */
const pause = (milliseconds: number, signal: AbortSignal) =>
  new Promise(resolve => {
    setTimeout(resolve, milliseconds)
    signal.addEventListener('abort', resolve)
  })

/** Obtains and releases the address to which the lesson window is pushed. */
export function usePushAddress() {
  const { state, dispatch } = useStore()
  let live: { liveId: Id; rtmpUrl: string } | undefined
  /** Counted over the life of the page. */
  let emptyUrlRetryTime = 0

  /** Waits for the retries of a failed request, unless the signal aborts. Undefined if there is no address. */
  async function getLiveURL(signal: AbortSignal): Promise<string | undefined> {
    while (!signal.aborted) {
      const { liveCasterId } = state.director.program ?? {}
      const reply = await callService('POST', API.teacher.create_rtmp, { liveCasterId })
      if (reply.ok) {
        live = reply.data
        dispatch('setLiveParams', { ...state.liveParams, liveId: live.liveId, rtmpUrl: live.rtmpUrl })
        return live.rtmpUrl
      }
      console.error('getLiveURL:', reply.message)
      if (reply.reason === 'refused' || emptyUrlRetryTime >= maxRetries || signal.aborted) break
      emptyUrlRetryTime++
      await pause(retryDelay, signal)
    }
    return undefined
  }

  async function endLive(): Promise<void> {
    if (!live) return
    const ended = live
    const fields = { liveId: ended.liveId, noPush: false }
    const stop = () => callService('POST', API.teacher.stop_live, fields, { timeout: 10_000 })
    const forget = () => {
      // The next push has another one.
      if (live !== ended) return
      live = undefined
      dispatch('setLiveParams', { ...state.liveParams, liveId: '', rtmpUrl: '' })
    }
    const reply = await stop()
    if (reply.ok) return forget()
    console.error('endLive:', reply.message)
    if (reply.isTemporary) void untilAnswered(stop).then(forget)
  }

  return { getLiveURL, endLive }
}
