import { bridge } from '@/renderer/common/bridge'
import type { PushFailure, PushProgress } from '@/shared/channels/live-push'
import { PushStreamError, PushStreamState, type PushStats } from '@/shared/live-engine'
import { noConnection } from '../network-probe'
import type { FlvStream, StreamHandlers } from './flv-stream'

type Stream = Pick<FlvStream, 'addPicture' | 'close' | 'sentPictures'>

export interface PushHandlers {
  openStream: (handlers: StreamHandlers) => Stream
  onState: (state: PushStreamState, error: PushStreamError) => void
  onStats: (stats: PushStats) => void
  onQuality: (quality: number) => void
}

const retryDelay = 2000
/** How long to try for a push that never ran; its caller gives up sooner. */
const connectTimeout = 60_000
const recoveryTimeout = 10_000
/** The stream time that one report of the statistics covers, in milliseconds. */
const statsPeriod = 1800
/** How far behind the present the stream is, in milliseconds, when the quality becomes one step worse. */
const lagSteps = [700, 1000, 1400, 1800]
/** Further behind, only the sound goes on. What is under way by then still makes it later. */
const maxLag = 2200
/** What ffmpeg itself and its reports take at most. */
const longestUsualDelay = 1000
/** The quality rises by one step after so long, or the picture would swing on a line that is a little too slow. */
const improvementTime = 5000

let lastPushId = 0

/** One push to an address, with its reconnects. It is RUNNING only while ffmpeg reports data going out. */
export class Push {
  quality = 1
  private qualityTime = 0
  private current?: Stream
  /** The length of the stream that has gone out, and the least time by which that was ever late. */
  private sent = 0
  private usualDelay = Infinity
  private pushId = 0
  private state?: PushStreamState
  private runningSince?: number
  private lastReport?: PushProgress
  private error: PushStreamError = PushStreamError.NET_CONNECT
  private retryTimer?: ReturnType<typeof setTimeout>
  private deadline?: ReturnType<typeof setTimeout>
  private readonly subscriptions = [
    bridge.on('live-push-progress', progress => progress.pushId === this.pushId && this.onProgress(progress)),
    bridge.on('live-push-failed', ({ pushId, reason }) => pushId === this.pushId && this.onFailure(reason)),
  ]

  constructor(
    private readonly pushUrl: string,
    private readonly handlers: PushHandlers,
  ) {
    this.giveUpAfter(connectTimeout)
    this.connect()
  }

  /** Takes pictures. Undefined between two attempts, and while the line has no room for them. */
  get stream(): Stream | undefined {
    return this.lag > maxLag ? undefined : this.current
  }

  private get lag(): number {
    return Math.max(performance.now() - this.sent - this.usualDelay, 0)
  }

  /** No report follows. */
  stop(): void {
    clearTimeout(this.retryTimer)
    clearTimeout(this.deadline)
    for (const unsubscribe of this.subscriptions) unsubscribe()
    this.disconnect()
  }

  private connect(): void {
    const pushId = (this.pushId = ++lastPushId)
    this.lastReport = undefined
    this.usualDelay = Infinity
    this.sent = 0
    this.quality = 1
    bridge.send('live-push-begin', { pushId, pushUrl: this.pushUrl })
    this.current = this.handlers.openStream({
      onPiece: bytes => {
        if (this.usualDelay === Infinity) this.usualDelay = performance.now() + longestUsualDelay
        bridge.send('live-push-piece', { pushId, bytes })
      },
      onError: (kind, error) => {
        if (pushId !== this.pushId) return
        console.error(`[live] the ${kind} could not be encoded:`, error)
        this.fail(kind === 'audio' ? PushStreamError.AUDIO_PUBLICATION : PushStreamError.VIDEO_PUBLICATION)
      },
    })
  }

  private disconnect(): void {
    if (this.pushId) bridge.send('live-push-end', { pushId: this.pushId })
    this.pushId = 0
    this.current?.close()
    this.current = undefined
  }

  private onProgress(progress: PushProgress): void {
    if (!(progress.frames ?? progress.time)) return
    this.sent = progress.time
    if (this.current) this.current.sentPictures = progress.frames ?? 0
    this.usualDelay = Math.min(this.usualDelay, performance.now() - progress.time)
    const before = (this.lastReport ??= progress)
    // What has waited for the connection goes out at once.
    if (before !== progress) this.adaptQuality()
    if (this.state !== PushStreamState.RUNNING) {
      clearTimeout(this.deadline)
      this.runningSince ??= performance.now()
      this.setState(PushStreamState.RUNNING, PushStreamError.OK)
    }
    const milliseconds = progress.time - before.time
    if (milliseconds < statsPeriod) return
    this.lastReport = progress
    this.handlers.onQuality(this.quality)
    this.handlers.onStats({
      duration: Math.round((performance.now() - this.runningSince!) / 1000),
      tx_kbitrate: Math.round((8 * (progress.bytes - before.bytes)) / milliseconds),
      tx_frame_rate: Math.round((1000 * ((progress.frames ?? 0) - (before.frames ?? 0))) / milliseconds),
      ...progress.usage,
    })
  }

  private onFailure(reason: PushFailure): void {
    console.log('[live] the push broke off:', reason)
    if (reason === 'not-started') return this.fail(PushStreamError.FAILED)
    this.disconnect()
    this.retryTimer = setTimeout(() => this.connect(), retryDelay)
    if (this.state === PushStreamState.RECOVERING) return
    // After a lost connection a receiver may still hold the old one and refuse: the cause is the network then.
    const hasRun = this.runningSince !== undefined
    this.error = reason === 'refused' && !hasRun ? PushStreamError.BAD_NAME : PushStreamError.NET_CONNECT
    if (hasRun) {
      this.giveUpAfter(recoveryTimeout)
      this.handlers.onQuality(noConnection)
    }
    this.setState(PushStreamState.RECOVERING, this.error)
  }

  private giveUpAfter(milliseconds: number): void {
    this.deadline = setTimeout(() => this.fail(this.error), milliseconds)
  }

  private fail(error: PushStreamError): void {
    this.stop()
    this.setState(PushStreamState.FAILED, error)
  }

  private adaptQuality(): void {
    const quality = 1 + lagSteps.filter(step => this.lag > step).length
    const now = performance.now()
    if (quality === this.quality || (quality < this.quality && now - this.qualityTime < improvementTime))
      return
    this.quality = Math.max(quality, this.quality - 1)
    this.qualityTime = now
  }

  private setState(state: PushStreamState, error: PushStreamError): void {
    console.log('[live] push state:', state, 'error:', error)
    this.state = state
    this.handlers.onState(state, error)
  }
}
