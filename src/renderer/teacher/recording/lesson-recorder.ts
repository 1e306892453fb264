import { bridge } from '@/renderer/common/bridge'
import { eventBus } from '@/renderer/common/event-bus'
import { serviceNow } from '@/renderer/common/service-time'
import { recordWebm } from '@/renderer/features/recording/record-webm'
import { getScreenSources } from '@/renderer/features/tencent-meeting/screen-sources'
import type { Id } from '@/shared/records/id'
import { captureLesson, hasMicrophone } from './capture'
import { writeStored } from './stored'

const restartDelay = 3000
/** Both kinds of failure count in the same `rePushTimes`. */
const maxRestarts = { failed: 5, 'not-started': 3 }
/** After a cut of the network, ffmpeg's connection may go on by itself. */
const recoveryTimeout = 20_000
/**
 * ffmpeg needs five seconds to examine the stream, and would wait for ever for a receiver that doesn't answer. Each restart
 * without success allows more, because the line or the computer may only be slow.
 */
const arrivalTimeout = 15_000

/**
 * Records one screen for the lesson's playback, and reports on the bus topic `TXMEET_RECORDER`. The main process
 * has the push address and runs ffmpeg.
 */
export class LessonRecorder {
  /** Restarts since something has last arrived. */
  private rePushTimes = 0
  private rePushTimer?: ReturnType<typeof setTimeout>
  /** Aborted when the attempt that is starting or running must end. */
  private attempt = new AbortController()
  private finished = Promise.resolve()

  constructor(readonly options: { lessonId: Id; sourceId: string }) {}

  initRecorder(): void {
    this.attempt = new AbortController()
    const { signal } = this.attempt
    this.finished = this.finished
      .then(() => this.run(signal))
      .catch(error => {
        console.error('[initRecorder] exception:%s', error)
        if (signal.aborted) return
        // What has been captured before can be captured again. Otherwise the teacher has to know at once.
        if (this.rePushTimes > 0) this.retry('not-started')
        else this.giveUp()
      })
  }

  /** Resolves once the devices are released and what was recorded is on its way. */
  stopRecorder(): Promise<void> {
    this.rePushTimes = 0
    this.endAttempt()
    return this.finished
  }

  /** Starts again from the capture: a new ffmpeg needs the stream's header. */
  rePushStream(): void {
    this.endAttempt()
    this.rePushTimer = setTimeout(() => {
      this.rePushTimes++
      this.initRecorder()
    }, restartDelay)
  }

  /** The network is back, or the teacher wants to go on. A recording that still gets through is left alone. */
  recover(): void {
    this.rePushTimes = 0
    if (this.attempt.signal.aborted) return this.rePushStream()
    clearTimeout(this.rePushTimer)
    this.rePushTimer = setTimeout(() => this.rePushStream(), recoveryTimeout)
  }

  /** For the teacher's press alone: what is on the display that is left may not be for the class. */
  async replaceLostDisplay(): Promise<void> {
    const ids = (await getScreenSources()).map(({ id }) => id)
    if (ids[0] && !ids.includes(this.options.sourceId)) this.options.sourceId = ids[0]
  }

  /** The recording goes on in silence until there is a microphone again, and then starts anew with that. */
  private async replaceMicrophone(signal: AbortSignal): Promise<void> {
    const change = () =>
      new Promise(done => navigator.mediaDevices.addEventListener('devicechange', done, { once: true }))
    while (!signal.aborted && !(await hasMicrophone())) await change()
    if (!signal.aborted) this.rePushStream()
  }

  private endAttempt(): void {
    clearTimeout(this.rePushTimer)
    this.attempt.abort()
  }

  private retry(reason: keyof typeof maxRestarts): void {
    if (this.rePushTimes < maxRestarts[reason]) this.rePushStream()
    else this.giveUp()
  }

  private giveUp(): void {
    this.endAttempt()
    eventBus.emit('TXMEET_RECORDER', { command: 'ERROR', val: { sourceId: this.options.sourceId } })
  }

  /** One attempt, from the capture until `signal` aborts. */
  private async run(signal: AbortSignal): Promise<void> {
    if (signal.aborted) return
    const { lessonId, sourceId } = this.options
    const aborted = new Promise(resolve => signal.addEventListener('abort', resolve))
    const capture = await captureLesson(sourceId)
    // Its track ends when it is unplugged.
    for (const track of capture.microphone?.getTracks() ?? [])
      track.onended = () => void this.replaceMicrophone(signal)
    if (!capture.microphone) void this.replaceMicrophone(signal)
    let pushId: number | null = null
    const onFailure = (reason: keyof typeof maxRestarts) => {
      if (!signal.aborted) this.retry(reason)
    }
    let hasArrived = false
    const onProgress = () => {
      if (signal.aborted) return
      clearTimeout(this.rePushTimer)
      this.rePushTimes = 0
      writeStored('LessonRecorder', { ...this.options, recordedAt: serviceNow() })
      if (!hasArrived) eventBus.emit('TXMEET_RECORDER', { command: 'Start' })
      hasArrived = true
    }
    const subscriptions = [
      bridge.on('recorder-failed', failure => failure.pushId === pushId && onFailure(failure.reason)),
      bridge.on('recorder-progress', progress => progress.pushId === pushId && onProgress()),
    ]
    try {
      if (signal.aborted) return
      pushId = await bridge.invoke('recorder-begin', { lessonId })
      if (pushId === null) return this.giveUp()
      if (!signal.aborted) {
        clearTimeout(this.rePushTimer)
        const allowed = arrivalTimeout * Math.max(1, this.rePushTimes)
        this.rePushTimer = setTimeout(() => onFailure('failed'), allowed)
      }
      const push = { pushId }
      const { stop } = recordWebm(capture.stream, {
        onPiece: bytes => bridge.send('recorder-piece', { ...push, bytes }),
        onBroken: () => onFailure('failed'),
      })
      await aborted
      await stop()
      eventBus.emit('TXMEET_RECORDER', { command: 'End' })
    } finally {
      for (const unsubscribe of subscriptions) unsubscribe()
      capture.close()
      if (pushId !== null) await bridge.invoke('recorder-end', { pushId })
    }
  }
}
