/*
 * Creates a consumer for a stream that the server offers, keeps a record of it and reports whether
 * it is available. Views call `hold` while they show a camera: one without holders is paused on
 * the server after a grace time, and a new hold resumes it. `records` and `received` have the same
 * ids and change together. When the transport closes, `detach` sets the records aside, and after
 * the rejoin `announceMissing` reports those whose producers are gone.
 */
import type { NewConsumer } from '@/shared/sfu-messages'
import type { Consumer, Transport } from 'mediasoup-client/types'
import { markRaw } from 'vue'
import { codecOf, type ConsumerRecord, type RaiseEvent } from './room-types'
import type { SignallingChannel } from './signalling-channel'

interface Received {
  consumer: Consumer
  channel: SignallingChannel
  /** How many views show it. */
  holders: number
  /** What the server was last asked for. */
  isPaused: boolean
  timer?: ReturnType<typeof setTimeout>
}

/** How long a camera keeps coming without a view, so that a change of layout doesn't interrupt it. */
const unheldGrace = 1500

/** What the local user receives. */
export class RoomConsumers {
  readonly records = new Map<string, ConsumerRecord>()
  private readonly received = new Map<string, Received>()
  /** What was received when the channel dropped. */
  private interrupted: ConsumerRecord[] = []
  private isAudioOnly = false

  constructor(private readonly raise: RaiseEvent) {}

  async consume(transport: Transport, channel: SignallingChannel, data: NewConsumer): Promise<void> {
    const { id, producerId, kind, rtpParameters, peerId, type, appData, producerPaused } = data
    // The library has no codec options for receiving; it reads stereo from the codec's parameters.
    for (const codec of kind === 'audio' ? rtpParameters.codecs : []) {
      codec.parameters = { ...codec.parameters, 'sprop-stereo': 1 }
    }
    const consumer = await transport.consume({
      id,
      producerId,
      kind,
      rtpParameters,
      appData: { ...appData, peerId },
    })
    // The transport may close during the wait. A record stored now would outlive the `detach` that
    // has already run.
    if (transport.closed) throw new Error('The transport closed')
    // The events carry the record into the store, where `markRaw` keeps Vue from wrapping it and
    // its track in proxies.
    const record = markRaw({
      id,
      kind,
      peerId,
      producerId,
      type,
      share: kind === 'video' && Boolean(appData?.share),
      remotelyPaused: producerPaused,
      rtpParameters,
      priority: 1,
      codec: codecOf(rtpParameters),
      track: consumer.track,
    })
    this.records.set(id, record)
    this.received.set(id, { consumer, channel, holders: 0, isPaused: false })
    // Gives the views 1.5 seconds to take hold of a new camera before it is paused. For audio and,
    // outside audio-only mode, for a share, `update` then changes nothing.
    this.updateLater(id)
    // A paused camera or microphone is reported as unavailable, a share as available either way.
    this.announce(record, record.share || !producerPaused)
  }

  consumerOf(id: string): Consumer | undefined {
    return this.received.get(id)?.consumer
  }

  onRemotePause(id: string, paused: boolean): void {
    const record = this.records.get(id)
    if (!record) return
    record.remotelyPaused = paused
    this.announce(record, !paused)
  }

  onClosed(id: string): void {
    const record = this.records.get(id)
    if (!record) return
    this.forget(id)
    this.announce(record, false)
  }

  /** The transport has closed: forgets everything, without any event. */
  detach(): void {
    // Appended rather than assigned: if the channel drops again before a rejoin is through, the
    // records of the first drop are still waiting here.
    this.interrupted.push(...this.records.values())
    for (const id of [...this.records.keys()]) this.forget(id)
  }

  /** After a rejoin: reports what was switched off while the channel was down. */
  announceMissing(producerIds: string[]): void {
    // Emptying the list keeps a record from being reported twice. If producers a and b were
    // interrupted and the room now lists only b, a is reported as unavailable and b is left to its
    // new consumer.
    for (const record of this.interrupted.splice(0)) {
      if (!producerIds.includes(record.producerId)) this.announce(record, false)
    }
  }

  /**
   * A hold takes effect at once, a release only after the grace time. An unknown id gets a release
   * that does nothing.
   */
  hold(id: string): () => void {
    const received = this.received.get(id)
    if (!received) return () => {}
    received.holders++
    this.update(id)
    // Lets each release count once. A second call would otherwise take away the hold of another
    // view.
    let isHeld = true
    return () => {
      if (!isHeld) return
      isHeld = false
      received.holders--
      this.updateLater(id)
    }
  }

  setAudioOnly(isAudioOnly: boolean): void {
    this.isAudioOnly = isAudioOnly
    for (const id of this.records.keys()) this.update(id)
  }

  private updateLater(id: string): void {
    const received = this.received.get(id)
    if (!received) return
    // Restarting the timer counts the grace from the latest release. A new hold needn't cancel it,
    // because `update` looks at the holders again when it fires.
    clearTimeout(received.timer)
    received.timer = setTimeout(() => this.update(id), unheldGrace)
  }

  private update(consumerId: string): void {
    const received = this.received.get(consumerId)
    const record = this.records.get(consumerId)
    if (!received || record?.kind !== 'video') return
    // In audio-only mode even a held camera or a share is paused. Outside it, a camera with 0
    // holders is paused and one with 1 runs, while a share runs with 0 as well.
    const pause = this.isAudioOnly || (!record.share && received.holders === 0)
    if (pause === received.isPaused) return
    // Set before the reply arrives, so that a quick change back sends the opposite request instead
    // of being taken for no change.
    received.isPaused = pause
    const method = pause ? 'pauseConsumer' : 'resumeConsumer'
    received.channel.request(method, { consumerId }).then(
      () => (pause ? received.consumer.pause() : received.consumer.resume()),
      (error: unknown) => console.error(`[${method}] exception:%s`, error),
    )
  }

  private announce(consumer: ConsumerRecord, available: boolean): void {
    const video = consumer.share ? 'userScreenAvailable' : 'userVideoAvailable'
    const event = consumer.kind === 'audio' ? 'userAudioAvailable' : video
    this.raise(event, { uid: consumer.peerId, available, consumer })
  }

  private forget(id: string): void {
    const received = this.received.get(id)
    clearTimeout(received?.timer)
    received?.consumer.close()
    this.received.delete(id)
    this.records.delete(id)
  }
}
