/** The library of the meetings' media: its connections to the video server always work while the socket does. */

type Kind = 'audio' | 'video'

const parametersOf = (kind: Kind) => ({
  codecs: [{ mimeType: kind === 'audio' ? 'audio/opus' : 'video/VP8', clockRate: 90_000, payloadType: 100 }],
  headerExtensions: [],
  encodings: [{ ssrc: 1 }],
})

/**
 * Stands for both directions: the page calls `produce` on one transport and `consume` on another.
 * It keeps one listener for each event name, and a later one replaces the earlier.
 */
class Transport {
  closed = false
  readonly id: string
  private readonly listeners = new Map<string, (...args: unknown[]) => void>()

  constructor({ id }: { id: string }) {
    this.id = id
  }

  on(name: string, listener: (...args: never[]) => void): void {
    this.listeners.set(name, listener as () => void)
  }

  /**
   * Hands the listener `resolve` and `reject` as its callbacks, so the promise settles when the
   * page has its answer. Without a listener for that name the call throws inside the promise,
   * which rejects it.
   */
  private ask<Answer>(name: string, data: object): Promise<Answer> {
    return new Promise((resolve, reject) => this.listeners.get(name)!(data, resolve, reject))
  }

  async produce({ track, appData }: { track: { kind: Kind }; appData?: object }) {
    const kind = track.kind === 'video' ? 'video' : 'audio'
    const rtpParameters = parametersOf(kind)
    // The producer takes its id from this answer, so `produce` does not finish before the listener
    // has replied.
    const { id } = await this.ask<{ id: string }>('produce', { kind, rtpParameters, appData })
    return { id, rtpParameters, close() {}, pause() {}, resume() {}, replaceTrack: async () => {} }
  }

  async consume(data: { id: string; kind: Kind }) {
    const track = Object.assign(new EventTarget(), { kind: data.kind, readyState: 'live', stop() {} })
    // Closing changes the track's `readyState` but fires no event, so only code that reads the
    // state notices.
    return { ...data, track, pause() {}, resume() {}, close: () => (track.readyState = 'ended') }
  }

  close(): void {
    this.closed = true
  }
}

export class Device {
  readonly rtpCapabilities = { codecs: [] }
  readonly sctpCapabilities = {}
  load = async () => {}
  canProduce = () => true
  createSendTransport = (settings: { id: string }) => new Transport(settings)
  createRecvTransport = (settings: { id: string }) => new Transport(settings)
}
