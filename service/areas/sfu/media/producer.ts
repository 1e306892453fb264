import { randomUUID } from 'node:crypto'
import type { MediaKind, ProducerData } from '@/shared/sfu-messages'
import type { Consumer } from './consumer'
import type { SenderReport } from './rtcp'
import type { RtpPacket } from './rtp'
import { readVp8 } from './vp8'

interface Layer {
  ssrc: number
  lastPacketAt: number
  lastKeyFrameRequestAt: number
  /** A receiver asked too soon after the last request, and still waits. */
  isKeyFrameWanted?: boolean
}

/** A layer that sent nothing for this long counts as switched off. */
const layerTimeout = 1500
const keyFrameRequestInterval = 500
/** In -dBov, where 127 is silence. */
const speechLevel = 55
const speechHoldTime = 800

/** One stream that a peer sends, with up to three spatial layers. */
export class Producer {
  readonly id = randomUUID()
  readonly consumers = new Set<Consumer>()
  /** By spatial layer, the smallest first. */
  readonly layers: (Layer | undefined)[] = []
  paused = false
  packets = 0
  private speech = { at: 0, level: 127 }

  constructor(
    readonly kind: MediaKind,
    readonly appData: ProducerData,
    private readonly sendKeyFrameRequest: (ssrc: number) => void = () => {},
  ) {}

  /** Above 0 while the sender speaks. */
  get volume(): number {
    return Date.now() - this.speech.at < speechHoldTime ? 127 - this.speech.level : 0
  }

  /** `level` is that of the audio level header extension. */
  receive(packet: RtpPacket, layer = 0, level = 127): void {
    const known = (this.layers[layer] ??= { ssrc: packet.ssrc, lastPacketAt: 0, lastKeyFrameRequestAt: 0 })
    if (packet.payload.length > 0) known.lastPacketAt = Date.now()
    this.packets++
    if (this.paused) return
    if (level < speechLevel) this.speech = { at: Date.now(), level }
    const vp8 = this.kind === 'video' ? readVp8(packet.payload) : undefined
    if (vp8?.startsKeyFrame) known.isKeyFrameWanted = false
    else if (known.isKeyFrameWanted) this.requestKeyFrame(layer)
    for (const consumer of this.consumers) consumer.forward(packet, layer, vp8)
  }

  receiveReport(report: SenderReport, layer: number): void {
    for (const consumer of this.consumers) consumer.forwardReport(report, layer)
  }

  /** The highest running layer up to the wanted one, else the lowest that runs. */
  bestLayer(wanted: number): number {
    const isRunning = (layer?: Layer) => layer !== undefined && Date.now() - layer.lastPacketAt < layerTimeout
    const best = this.layers.findLastIndex((layer, index) => index <= wanted && isRunning(layer))
    return best >= 0 ? best : Math.max(this.layers.findIndex(isRunning), 0)
  }

  requestKeyFrame(index: number): void {
    const layer = this.layers[index]
    if (this.kind !== 'video' || !layer) return
    layer.isKeyFrameWanted = Date.now() - layer.lastKeyFrameRequestAt < keyFrameRequestInterval
    if (layer.isKeyFrameWanted) return
    layer.lastKeyFrameRequestAt = Date.now()
    this.sendKeyFrameRequest(layer.ssrc)
  }
}
