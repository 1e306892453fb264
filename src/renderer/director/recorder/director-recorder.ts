import { bridge } from '@/renderer/common/bridge'
import { recordWebm, type WebmRecording } from '@/renderer/features/recording/record-webm'
import { RecordStatus } from '@/shared/director-constants'
import { captureLessonWindow, type WindowCapture } from './capture-window'

const restartDelay = 3000
const maxRestarts = 5
/** A push that has lasted so long was no failed restart. */
const steadyTime = 60_000

interface Options {
  title: string
  /** With an address the recording is also pushed. */
  rtmpUrl?: string
}

/** One capture, encoded into one file. */
interface Take extends WebmRecording {
  recordingId: number
  capture: WindowCapture
  startTime: number
  isPushStalled?: boolean
}

/**
 * Captures and encodes the lesson window. Each piece goes straight to the main process, which writes the file and
 * feeds the push, so nothing piles up here. Commands are carried out one after the other, and never reject.
 */
export class DirectorRecorder {
  recordStatus: RecordStatus = RecordStatus.UNKNOWN
  private activeStatus = false
  private options: Options = { title: '' }
  private take?: Take
  /** In a row. */
  private rePushTimes = 0
  private rePushTimer?: ReturnType<typeof setTimeout>
  private queue = Promise.resolve()

  /** Leaves the status as it is if nothing can be captured. */
  startRecord({ title, rtmpUrl }: Options): Promise<void> {
    return this.inTurn('initRecorder', async () => {
      await this.stop()
      this.options = { title: title || this.options.title, rtmpUrl }
      await this.initRecorder()
    })
  }

  pauseRecorder(): Promise<void> {
    return this.inTurn('pauseRecorder', () => {
      if (this.take?.recorder.state !== 'recording') return
      this.take.recorder.pause()
      this.recordStatus = RecordStatus.PAUSE
    })
  }

  resumeRecorder(): Promise<void> {
    return this.inTurn('resumeRecorder', () => {
      if (this.take?.recorder.state !== 'paused') return
      this.take.recorder.resume()
      this.recordStatus = RecordStatus.RESUME
    })
  }

  stopRecorder(): Promise<void> {
    return this.inTurn('stopRecorder', () => this.stop())
  }

  /** False also while the push is stalled: the station must not show that it is on air. */
  getRecordActiveStatus(): boolean {
    return this.activeStatus && !this.take?.isPushStalled
  }

  setPushStalled(recordingId: number, isStalled: boolean): void {
    if (this.take?.recordingId === recordingId) this.take.isPushStalled = isStalled
  }

  /** Starts again from the capture, into a new file: a new ffmpeg needs the stream's header. */
  rePushStream(recordingId: number): Promise<void> {
    return this.inTurn('rePushStream', async () => {
      if (this.take?.recordingId !== recordingId) return
      if (Date.now() - this.take.startTime > steadyTime) this.rePushTimes = 0
      if (this.rePushTimes >= maxRestarts) {
        // The file goes on, but the station must not show that it is on air.
        this.activeStatus = false
        return
      }
      await this.endTake()
      this.restartLater()
    })
  }

  private restartLater(): void {
    const timer = setTimeout(() => void this.inTurn('initRecorder', restart), restartDelay)
    this.rePushTimer = timer
    const restart = async () => {
      // The recording may have been ended while this waited for its turn.
      if (this.rePushTimer !== timer) return
      this.rePushTimes++
      await this.initRecorder().catch((error: unknown) => {
        if (this.rePushTimes < maxRestarts) this.restartLater()
        throw error
      })
    }
  }

  private inTurn(name: string, step: () => void | Promise<void>): Promise<void> {
    this.queue = this.queue.then(step).catch(error => console.error(`[${name}] exception:%s`, error))
    return this.queue
  }

  private async initRecorder(): Promise<void> {
    const capture = await captureLessonWindow().catch((error: unknown) => {
      this.activeStatus = false
      throw error
    })
    let recordingId = 0
    try {
      const startTime = Date.now()
      recordingId = await bridge.invoke('director-recording-begin', { ...this.options, startTime })
      const recording = recordWebm(capture.stream, {
        onPiece: bytes => bridge.send('director-recording-piece', { recordingId, bytes }),
        onBroken: () => (this.activeStatus = false),
      })
      this.take = { ...recording, recordingId, capture, startTime }
      this.recordStatus = RecordStatus.OPEN
    } catch (error) {
      capture.stopStream()
      if (recordingId) bridge.send('director-recording-end', { recordingId })
      throw error
    } finally {
      this.activeStatus = this.take !== undefined
    }
  }

  private async stop(): Promise<void> {
    clearTimeout(this.rePushTimer)
    this.rePushTimer = undefined
    await this.endTake()
    // Not before: the station closes this window as soon as it hears of it.
    this.activeStatus = false
  }

  private async endTake(): Promise<void> {
    const { take } = this
    if (!take) return
    this.take = undefined
    this.recordStatus = RecordStatus.STOP
    await take.stop()
    take.capture.stopStream()
    bridge.send('director-recording-end', { recordingId: take.recordingId })
  }
}
