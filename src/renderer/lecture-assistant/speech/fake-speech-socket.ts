/** Stands for `WebSocket` in unit tests, which play the speech service themselves. */
export class FakeSpeechSocket {
  static readonly OPEN = 1
  static all: FakeSpeechSocket[] = []
  static get last(): FakeSpeechSocket {
    return this.all.at(-1)!
  }

  readyState = 0
  bufferedAmount = 0
  /** Names of the commands, texts to be read, and sound. */
  readonly sent: unknown[] = []
  onopen?: () => void
  onmessage?: (event: { data: string | ArrayBuffer }) => void
  onclose?: (event: { code: number; reason: string }) => void

  constructor(readonly address: string) {
    FakeSpeechSocket.all.push(this)
  }

  send(data: string | Uint8Array): void {
    if (typeof data !== 'string') return void this.sent.push(...data)
    const { header, payload } = JSON.parse(data) as { header: { name: string }; payload?: { text?: string } }
    this.sent.push(payload?.text ?? header.name)
  }

  /** The service confirms the start. */
  start(name: 'TranscriptionStarted' | 'SynthesisStarted'): void {
    this.readyState = FakeSpeechSocket.OPEN
    this.onopen?.()
    this.tell(name)
  }

  tell(name: string, payload: object = {}, status = 20000000): void {
    this.onmessage?.({ data: JSON.stringify({ header: { name, status }, payload }) })
  }

  close(): void {
    if (this.readyState === 3) return
    this.readyState = 3
    this.onclose?.({ code: 1006, reason: '' })
  }
}
