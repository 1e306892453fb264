import { ulid } from '@/renderer/common/ulid'
import { ServiceSocket } from './service-socket'

/** What the service has understood of a sentence. */
export interface TranscribedSentence {
  index: number
  time?: number
  begin_time?: number
  /** Its text so far; final when the sentence ends. */
  result?: string
  words?: unknown
}

interface Hooks {
  onSTSentenceBegin?: (sentence: TranscribedSentence) => void
  onSTResultChanged?: (sentence: TranscribedSentence) => void
  onSTSentenceEnd?: (sentence: TranscribedSentence) => void
}

/** Half a minute of sound. */
const maxQueued = 350
const bytesPerMillisecond = 32
/** A command that was spoken earlier must not be carried out any more. */
const maxDelay = 5000
/** Ten seconds of sound. */
const maxUnsentBytes = 320_000
const retryPause = 3000
/** How long the service may take to end a transcription. */
const endTimeout = 3000

/** Streams the microphone's sound to the transcription service. Sound waits while there is no transcription. */
export class SpeechTranscriberClient extends ServiceSocket<Uint8Array<ArrayBuffer>> {
  private readonly taskId: string
  private readonly hooks: Hooks
  private readonly onmessage?: (sentence: TranscribedSentence) => void
  private restarting?: Promise<void>
  private retryAt = 0
  /** The last attempt to connect has failed. */
  isUnreachable = false
  private ended?: () => void
  /** Up to there, in milliseconds, the transcription's sound had waited for too long when it was sent. */
  private lateUntil = 0

  constructor(options: {
    wssURL: string
    taskId: string
    hooks?: Hooks
    /** Called after the hooks, for each of them. */
    onmessage?: (sentence: TranscribedSentence) => void
  }) {
    super(options.wssURL, { namespace: 'SpeechTranscriber', started: 'TranscriptionStarted' })
    this.taskId = options.taskId
    this.hooks = options.hooks ?? {}
    this.onmessage = options.onmessage
    this.tryToConnect()
  }

  private command(name: 'StartTranscription' | 'StopTranscription'): boolean {
    const header = { message_id: ulid(), name, namespace: 'SpeechTranscriber', task_id: this.taskId }
    return this.send({ header, payload: {}, context: {} })
  }

  start(): boolean {
    return this.command('StartTranscription')
  }

  /** Returns false if the socket is not open. */
  stop(): boolean {
    return this.command('StopTranscription')
  }

  sendAudio(chunk: Uint8Array<ArrayBuffer>): void {
    // When the network has changed, nobody reports that the connection is dead.
    if (this.unsentBytes > maxUnsentBytes) this.destroy()
    if (this.isStarted && !this.restarting) return this.sendQueued(chunk)
    this.messageQueue.push(chunk)
    if (this.messageQueue.length > maxQueued) this.messageQueue.shift()
    if (!this.restarting && Date.now() >= this.retryAt) this.tryToConnect()
  }

  protected sendQueued(chunk: Uint8Array<ArrayBuffer>): void {
    this.send(chunk)
  }

  override flushMessageQueue(): void {
    const waiting = this.messageQueue.reduce((bytes, chunk) => bytes + chunk.length, 0)
    this.lateUntil = waiting / bytesPerMillisecond - maxDelay
    super.flushMessageQueue()
  }

  /** `time` is that of a result. */
  isLate(time = Infinity): boolean {
    return time < this.lateUntil
  }

  /** Whoever sends sound later tries again. */
  private tryToConnect(): void {
    if (this.isConnecting || this.isConnected) return
    this.retryAt = Date.now() + retryPause
    this.connect().then(
      () => (this.isUnreachable = false),
      () => (this.isUnreachable = true), // logged by then
    )
  }

  protected receive(name: string | undefined, payload: unknown): void {
    const sentence = payload as TranscribedSentence | undefined
    if (name === 'TranscriptionCompleted') this.isConnected = false
    if (!sentence) return
    if (name === 'SentenceBegin') this.hooks.onSTSentenceBegin?.(sentence)
    if (name === 'TranscriptionResultChanged') this.hooks.onSTResultChanged?.(sentence)
    if (name === 'SentenceEnd') this.hooks.onSTSentenceEnd?.(sentence)
    this.onmessage?.(sentence)
  }

  protected override closed(): void {
    this.ended?.()
  }

  /** Ends the transcription and starts a fresh one. What is said meanwhile goes to the fresh one. */
  newConnect(): Promise<void> {
    return (this.restarting ??= this.restart().finally(() => {
      this.restarting = undefined
    }))
  }

  private async restart(): Promise<void> {
    if (this.stop()) {
      await new Promise<void>(resolve => {
        this.ended = resolve
        setTimeout(resolve, endTimeout)
      })
    }
    if (this.isConnecting) return
    this.destroy()
    this.tryToConnect()
  }
}
