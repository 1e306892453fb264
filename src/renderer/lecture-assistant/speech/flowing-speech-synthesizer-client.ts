import type { SpeechSubtitle } from '@/shared/records/ai'
import { ServiceSocket } from './service-socket'

const TTSConfig = {
  voice: 'aishuo',
  format: 'MP3',
  sample_rate: 16000,
  volume: 100,
  speech_rate: 0,
  pitch_rate: 0,
  enable_subtitle: true,
  platform: 'lumora-desktop',
}

const newId = () => crypto.randomUUID().replaceAll('-', '')

interface Payload {
  subtitles?: { text: string; begin_index: number; begin_time: number }[]
}

interface Options {
  /** With the token in it. */
  url: string
  APPKey: string
  /** Receives the MP3, piece by piece. */
  onmessage: (audio: ArrayBuffer) => void
  hooks: {
    onTTSStart: () => void
    onTTSResultChanged: (subtitles: SpeechSubtitle[]) => void
    /** The synthesis is complete, or the connection was lost or could not be made. */
    onClose: () => void
  }
}

/** Has the synthesis service read a text while it is still being written. */
export class FlowingSpeechSynthesizerClient extends ServiceSocket<string> {
  private readonly taskId = newId()

  constructor(private readonly options: Options) {
    super(options.url, { namespace: 'FlowingSpeechSynthesizer', started: 'SynthesisStarted' })
    this.connect().catch(() => {}) // `onClose` tells
  }

  private command(name: 'StartSynthesis' | 'RunSynthesis' | 'StopSynthesis', payload?: object): void {
    const { taskId: task_id } = this
    const { APPKey: appkey } = this.options
    const header = { message_id: newId(), task_id, namespace: 'FlowingSpeechSynthesizer', name, appkey }
    this.send({ header, payload })
  }

  start(): void {
    this.command('StartSynthesis', TTSConfig)
  }

  /** Waits until the synthesis has started. */
  sendText(text: string): void {
    this.messageQueue.push(text)
    this.flushMessageQueue()
  }

  protected sendQueued(text: string): void {
    this.command('RunSynthesis', { text })
  }

  /** No more text follows. The service finishes reading and then ends the synthesis. */
  stop(): void {
    this.command('StopSynthesis')
  }

  protected receive(name: string | undefined, payload: unknown): void {
    const { hooks } = this.options
    if (name === 'SynthesisStarted') hooks.onTTSStart()
    if (name === 'SynthesisCompleted') {
      this.destroy()
      hooks.onClose()
    }
    const { subtitles = [] } = (payload ?? {}) as Payload
    if (name !== 'SentenceSynthesis' || !subtitles.length) return
    hooks.onTTSResultChanged(
      subtitles.map(({ text, begin_index: index, begin_time: begin }) => ({ text, index, begin })),
    )
  }

  protected override receiveBytes(bytes: ArrayBuffer): void {
    this.options.onmessage(bytes)
  }

  protected override closed(): void {
    this.options.hooks.onClose()
  }
}
