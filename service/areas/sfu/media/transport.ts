/*
 * Carries one peer's connection over a shared port. Incoming data is either handed to DTLS or
 * decrypted and passed on: media to the producer its SSRC belongs to, feedback to the consumer or
 * producer it names. Media flows only after the handshake has finished and the certificate matches
 * the announced fingerprint. Outgoing data of every kind leaves through one method, which needs
 * the remote address to be set.
 */
import { createHash, randomBytes, randomUUID } from 'node:crypto'
import type { RemoteInfo } from 'node:dgram'
import type { DtlsParameters, IceParameters, RtpParameters } from 'mediasoup-client/types'
import type { DtlsServer } from 'werift'
import { extensionUris } from './capabilities'
import type { Consumer, Outlet } from './consumer'
import type { MediaPort } from './media-port'
import type { Producer } from './producer'
import { bandwidthEstimate, readRtcp } from './rtcp'
import { readExtension, readRtp } from './rtp'
import { SrtpCipher } from './srtp'

const newIceParameters = (): IceParameters => ({
  usernameFragment: randomBytes(8).toString('hex'),
  password: randomBytes(16).toString('hex'),
  iceLite: true,
})

const estimateInterval = 1000

/** The ids of header extensions are the sender's choice. */
const extensionId = ({ headerExtensions }: RtpParameters, name: keyof typeof extensionUris) =>
  headerExtensions?.find(({ uri }) => uri === extensionUris[name])?.id

interface Stream {
  producer: Producer
  layer: number
  levelId?: number
}

/** One WebRTC connection of a peer: DTLS, then encrypted media in either direction. */
export class Transport implements Outlet {
  readonly id = randomUUID()
  iceParameters = newIceParameters()
  /** Where the peer receives. */
  remote?: RemoteInfo
  /** By their SSRC. */
  readonly consumers = new Map<number, Consumer>()
  /**
   * Searched whenever a packet has an SSRC that is not in `streams` yet.
   */
  private readonly producers = new Map<Producer, RtpParameters>()
  /** Incoming streams by SSRC, once they have been recognised. */
  private readonly streams = new Map<number, Stream>()
  private readonly dtls: DtlsServer
  private announced?: DtlsParameters
  /**
   * Set once the peer's certificate is verified, and dropped on closing.
   */
  private ciphers?: { incoming: SrtpCipher; outgoing: SrtpCipher }
  private lastEstimateAt = 0
  /** The share of all packets that never arrive. */
  loss = 0

  constructor(private readonly port: MediaPort) {
    this.dtls = port.createDtlsServer(data => this.resend(data))
    this.dtls.onConnect.subscribe(() => this.startMedia())
  }

  get isConnected(): boolean {
    return this.ciphers !== undefined
  }

  /** The handshake may finish before or after the peer has announced its certificate. */
  connect(dtlsParameters: DtlsParameters): void {
    this.announced = dtlsParameters
    this.startMedia()
  }

  restartIce(): IceParameters {
    return (this.iceParameters = newIceParameters())
  }

  addProducer(producer: Producer, parameters: RtpParameters): void {
    this.producers.set(producer, parameters)
  }

  removeProducer(producer: Producer): void {
    this.producers.delete(producer)
    // Otherwise packets with a known SSRC would still reach the removed producer.
    for (const [ssrc, stream] of this.streams) if (stream.producer === producer) this.streams.delete(ssrc)
  }

  close(): void {
    this.ciphers = this.remote = undefined
    this.port.remove(this)
  }

  /** Throws for a packet that is malformed or not authentic. */
  receive(data: Buffer): void {
    // RTP and RTCP start with version 2, so their first byte is 128 or more, while DTLS records
    // start with a small content type.
    if (data[0]! < 64) return this.dtls.transport.socket.onData(data, ['', 0])
    if (!this.ciphers) return
    // RTCP packet types lie in this range. A sender report has 200, whereas RTP payload type 96
    // gives 96, or 224 with the marker bit.
    if (data[1]! >= 192 && data[1]! <= 223) this.receiveRtcp(this.ciphers.incoming.decryptRtcp(data))
    else this.receiveRtp(this.ciphers.incoming.decryptRtp(data))
  }

  /**
   * Needs a finished connection and throws without one. The encrypted packet is returned so that
   * it can go out again through `resend`, without taking another pass through the cipher.
   */
  sendRtp(packet: Buffer): Buffer {
    const encrypted = this.ciphers!.outgoing.encryptRtp(packet)
    this.resend(encrypted)
    return encrypted
  }

  sendRtcp(packet: Buffer): void {
    if (this.ciphers) this.resend(this.ciphers.outgoing.encryptRtcp(packet))
  }

  resend(data: Buffer): void {
    // A loss of 0 lets everything through, 0.1 drops about one packet in ten and 1 drops all. This
    // also applies to the handshake.
    if (this.remote && Math.random() >= this.loss) this.port.send(data, this.remote)
  }

  /**
   * Runs after the handshake and after the announcement; whichever comes last gets past the first
   * check.
   */
  private startMedia(): void {
    const certificate = this.dtls.remoteCertificate
    if (!this.dtls.connected || !this.announced || !certificate) return
    // Ties the DTLS connection to the peer known from signalling. The announced value has colons
    // and perhaps capitals, so "AB:CD" is compared as "abcd".
    const isAnnounced = this.announced.fingerprints.some(
      ({ algorithm, value }) =>
        algorithm === 'sha-256' &&
        value.replaceAll(':', '').toLowerCase() === createHash('sha256').update(certificate).digest('hex'),
    )
    // New ciphers would start their packet indexes afresh under the same keys and so repeat
    // nonces.
    if (!isAnnounced || this.ciphers) return
    const keys = this.dtls.extractSessionKeys(16, 12) as Record<
      `${'local' | 'remote'}${'Key' | 'Salt'}`,
      Buffer
    >
    this.ciphers = {
      incoming: new SrtpCipher({ key: keys.remoteKey, salt: keys.remoteSalt }),
      outgoing: new SrtpCipher({ key: keys.localKey, salt: keys.localSalt }),
    }
    // The ciphers must be in place first, because `sendRtp` relies on them.
    for (const consumer of this.consumers.values()) consumer.restart()
  }

  private receiveRtp(data: Buffer): void {
    const packet = readRtp(data)
    const stream = this.streams.get(packet.ssrc) ?? this.recognise(packet.ssrc, data)
    if (!stream) return
    const level = stream.levelId ? readExtension(data, stream.levelId)?.[0] : undefined
    // The top bit is a voice flag, the rest the level: 0x9e gives 30. Without the extension it
    // counts as silence.
    stream.producer.receive(packet, stream.layer, (level ?? 127) & 0x7f)
    // Incoming packets drive the estimate, so a peer that sends nothing gets none.
    if (Date.now() - this.lastEstimateAt < estimateInterval) return
    this.lastEstimateAt = Date.now()
    this.sendRtcp(bandwidthEstimate([...this.streams.keys()]))
  }

  /** Simulcast layers are announced without an SSRC; their first packets name the media section and the layer. */
  private recognise(ssrc: number, data: Buffer): Stream | undefined {
    for (const [producer, parameters] of this.producers) {
      const text = (name: 'mid' | 'rid') => readExtension(data, extensionId(parameters, name))?.toString()
      // The position among the encodings is the spatial layer. With a rid, both names must match,
      // as different media sections may use the same rid.
      const layer = (parameters.encodings ?? []).findIndex(({ rid, ssrc: announced }) =>
        rid ? text('mid') === parameters.mid && text('rid') === rid : announced === ssrc,
      )
      if (layer < 0) continue
      const stream = { producer, layer, levelId: extensionId(parameters, 'level') }
      // Remembered because later packets may come without the names.
      this.streams.set(ssrc, stream)
      return stream
    }
    return undefined
  }

  private receiveRtcp(data: Buffer): void {
    for (const feedback of readRtcp(data)) {
      // Key frame requests and losses concern streams the server sends, sender reports those it
      // receives. An unknown SSRC is ignored.
      const consumer = this.consumers.get(feedback.ssrc)
      const stream = this.streams.get(feedback.ssrc)
      if (feedback.type === 'keyFrame') consumer?.requestKeyFrame()
      else if (feedback.type === 'lost') consumer?.resend(feedback.sequences)
      else stream?.producer.receiveReport(feedback, stream.layer)
    }
  }
}
