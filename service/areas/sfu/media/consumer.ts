/*
 * Carries the packets of one producer to one peer, rewriting SSRC, sequence number, timestamp and
 * the VP8 counters so that pauses and layer switches leave no gap. Packets enter through `forward`
 * and are dropped until `accept` was called. Video begins at a key frame, where `start` sets the
 * offsets; later packets are only shifted by them. Encrypted video packets stay in a history, from
 * which `resend` answers reports of loss.
 */
import { randomInt, randomUUID } from 'node:crypto'
import type { RtpParameters } from 'mediasoup-client/types'
import { codecs } from './capabilities'
import type { Producer } from './producer'
import { senderReport, type SenderReport } from './rtcp'
import { sequenceDistance, writeRtp, type RtpPacket } from './rtp'
import type { Vp8Descriptor } from './vp8'

/** What a consumer needs of its transport. */
export interface Outlet {
  readonly isConnected: boolean
  /** Returns the packet as it was sent, for `resend`. */
  sendRtp(packet: Buffer): Buffer
  resend(encrypted: Buffer): void
  sendRtcp(packet: Buffer): void
}

/**
 * It divides 65,536, so the slots go on in order when the sequence number wraps.
 */
const historySize = 512

/** A number of the source that is shifted, so that it goes on without a gap after a pause or a layer switch. */
class Counter {
  last = 0
  offset = 0
  constructor(private readonly range: number) {}

  /**
   * Sets the offset that maps `source` to `last + step`; adding the range keeps it from being
   * negative. With last 4, source 300 and range 65,536 it is 65,241, and shifting 300 gives 5.
   */
  continueFrom(source: number, step = 1): void {
    this.offset = this.last + step - source + this.range
  }

  shift(source: number, isNewest: boolean): number {
    const value = (source + this.offset) % this.range
    // A late packet must not pull `last` back, or the next start would use numbers again that were
    // already sent.
    if (isNewest) this.last = value
    return value
  }
}

/** One producer's stream on its way to one peer, who sees a single continuous stream. */
export class Consumer {
  readonly id = randomUUID()
  readonly ssrc = randomInt(2, 2 ** 32)
  preferredLayer = 2
  packets = 0
  bytes = 0
  /** The peer has accepted it. */
  private isAccepted = false
  private isPaused = false
  /** Undefined until forwarding has started, or started again. */
  private layer?: number
  private newestSource = 0
  /** How many sequence numbers have passed since that start; older packets would collide with earlier ones. */
  private sinceStart = 0
  private lastSentAt = Date.now()
  private readonly sequence = new Counter(2 ** 16)
  private readonly timestamp = new Counter(2 ** 32)
  private readonly pictureId = new Counter(2 ** 15)
  private readonly baseIndex = new Counter(2 ** 8)
  private readonly history: { sequence: number; encrypted: Buffer }[] = []

  constructor(
    readonly producer: Producer,
    private readonly outlet: Outlet,
  ) {}

  get paused(): boolean {
    return this.isPaused
  }

  rtpParameters(mid: string, cname: string): RtpParameters {
    const { kind: _kind, preferredPayloadType: payloadType, ...codec } = codecs[this.producer.kind]
    const feedback = 'rtcpFeedback' in codec ? codec.rtcpFeedback : []
    return {
      mid,
      codecs: [{ ...codec, payloadType, rtcpFeedback: feedback.filter(({ type }) => type !== 'goog-remb') }],
      headerExtensions: [],
      encodings: [{ ssrc: this.ssrc }],
      rtcp: { cname, reducedSize: true },
    }
  }

  accept(): void {
    this.isAccepted = true
    this.requestKeyFrame()
  }

  setPaused(paused: boolean): void {
    this.isPaused = paused
    this.restart()
  }

  /** Waits for the next key frame. */
  restart(): void {
    // Without a layer, `forward` treats the next packet as a possible start.
    this.layer = undefined
    if (!this.isPaused) this.requestKeyFrame()
  }

  requestKeyFrame(): void {
    // While forwarding, the key frame is needed on the layer in use, otherwise on the one where
    // `forward` would start.
    this.producer.requestKeyFrame(this.layer ?? this.producer.bestLayer(this.preferredLayer))
  }

  forward(packet: RtpPacket, layer: number, vp8?: Vp8Descriptor): void {
    if (!this.isAccepted || this.isPaused || !this.outlet.isConnected) return
    // Packets of the current layer skip this block, so the old layer goes on until the best one
    // delivers a key frame. Audio has no descriptor and starts with any packet.
    if (layer !== this.layer) {
      if (layer !== this.producer.bestLayer(this.preferredLayer)) return
      if (vp8 && !vp8.startsKeyFrame) return this.producer.requestKeyFrame(layer)
      this.start(packet, layer, vp8)
    }
    const distance = sequenceDistance(packet.sequence, this.newestSource)
    // With `sinceStart` at 2, a distance of -3 points to a packet before the start, whose shifted
    // number was already used for an earlier packet.
    if (this.sinceStart + distance < 0) return
    const isNewest = distance >= 0
    if (isNewest) {
      this.sinceStart += distance
      this.newestSource = packet.sequence
      this.lastSentAt = Date.now()
    }
    const sequence = this.sequence.shift(packet.sequence, isNewest)
    const timestamp = this.timestamp.shift(packet.timestamp, isNewest)
    const payload = vp8 ? this.renumber(packet.payload, vp8, isNewest) : packet.payload
    const { preferredPayloadType } = codecs[this.producer.kind]
    const data = writeRtp({ ...packet, ssrc: this.ssrc, sequence, timestamp, payload }, preferredPayloadType)
    const encrypted = this.outlet.sendRtp(data)
    // Audio is not kept, as its codec offers no `nack` feedback to ask for it.
    if (vp8) this.history[sequence % historySize] = { sequence, encrypted }
    this.packets++
    this.bytes += payload.length
  }

  /** The receiver needs these to keep sound and picture together. */
  forwardReport({ clock, timestamp }: SenderReport, layer: number): void {
    if (layer !== this.layer) return
    // The same shift as for the packets keeps the report in line with them; `false` keeps it from
    // becoming the point where the next start goes on.
    const report = { clock, timestamp: this.timestamp.shift(timestamp, false) }
    this.outlet.sendRtcp(senderReport(this.ssrc, report, this.packets, this.bytes))
  }

  resend(sequences: number[]): void {
    for (const sequence of sequences) {
      const sent = this.history[sequence % historySize]
      // The slot may hold another packet with the same remainder, as 514 overwrites 2.
      if (sent?.sequence === sequence) this.outlet.resend(sent.encrypted)
    }
  }

  private start({ sequence, timestamp, payload }: RtpPacket, layer: number, vp8?: Vp8Descriptor): void {
    this.layer = layer
    this.newestSource = sequence
    this.sinceStart = 0
    this.sequence.continueFrom(sequence)
    // The timestamp moves on by the real time since the last packet, so 100 ms add 9,000 at the
    // video clock rate. The minimum of 1 ms keeps it from standing still.
    const pause = Math.max(Date.now() - this.lastSentAt, 1)
    this.timestamp.continueFrom(timestamp, (pause * codecs[this.producer.kind].clockRate) / 1000)
    if (vp8?.pictureIdAt) this.pictureId.continueFrom(payload.readUInt16BE(vp8.pictureIdAt) & 0x7fff)
    if (vp8?.baseIndexAt) this.baseIndex.continueFrom(payload[vp8.baseIndexAt]!)
  }

  private renumber(source: Buffer, { pictureIdAt, baseIndexAt }: Vp8Descriptor, isNewest: boolean): Buffer {
    // Works on a copy, since a producer can have several consumers, each with its own offsets.
    const payload = Buffer.from(source)
    if (pictureIdAt) {
      const pictureId = this.pictureId.shift(source.readUInt16BE(pictureIdAt) & 0x7fff, isNewest)
      // The top bit marks a picture id of 15 bits, so it is masked off for counting and set again
      // here.
      payload.writeUInt16BE(0x8000 | pictureId, pictureIdAt)
    }
    if (baseIndexAt) payload[baseIndexAt] = this.baseIndex.shift(source[baseIndexAt]!, isNewest)
    return payload
  }
}
