/*
 * Adds a peer to a room whose media comes from looped clips instead of a socket. Switching a kind
 * on fetches its clip, adds a producer to the room and starts a timer that turns frames into
 * packets for that producer. One abort controller per kind ties this together: aborting it stops
 * the timer and closes the producer.
 */
import type { MediaKind } from '@/shared/sfu-messages'
import { codecs } from './media/capabilities'
import { Producer } from './media/producer'
import { packetizeVp8 } from './media/vp8'
import type { Peer, Room } from './room'
import { audioClip, videoClip, type Clip } from './test-clips'

/** In -dBov. */
const toneLevel = 30

/** A member without a browser, who sends a test picture and a tone and receives nothing. */
export class SimulatedPeer implements Peer {
  readonly producers = new Map<string, Producer>()
  private readonly running = new Map<MediaKind, AbortController>()

  constructor(
    readonly id: string,
    readonly profile: Peer['profile'],
    private readonly room: Room,
    /** Chooses the colour and the tone. */
    readonly number: number,
  ) {
    room.add(this)
  }

  notify(): void {}
  onProducerChange(): void {}

  end(): void {
    // Abort listeners run synchronously, so the producers are closed while this peer is still in
    // the room.
    for (const sending of this.running.values()) sending.abort()
    this.room.remove(this)
  }

  async switch(kind: MediaKind, on: boolean): Promise<void> {
    if (on === this.running.has(kind)) return
    this.running.get(kind)?.abort()
    this.running.delete(kind)
    if (!on) return
    const sending = new AbortController()
    // Registered before the clip is awaited, so a switch-off during encoding can abort it. The
    // check after the await then keeps a late clip from adding a producer.
    this.running.set(kind, sending)
    const clip = await (kind === 'audio' ? audioClip : videoClip)(this.number)
    if (sending.signal.aborted) return
    const producer = new Producer(kind, {})
    this.room.addProducer(this, producer)
    const timer = loop(clip, producer)
    sending.signal.addEventListener('abort', () => {
      clearInterval(timer)
      this.room.closeProducer(this, producer)
    })
  }
}

/** Plays by the clock, so a late timer catches up. */
function loop({ frames, frameTime }: Clip, producer: Producer): NodeJS.Timeout {
  const started = performance.now()
  // At a clock rate of 48000, a frame of 20 ms advances the timestamp by 960 ticks.
  const ticksPerFrame = (codecs[producer.kind].clockRate * frameTime) / 1000
  const isVideo = producer.kind === 'video'
  let count = 0
  let sequence = 0
  return setInterval(() => {
    // With frames of 100 ms and 250 ms gone by, frames 0, 1 and 2 are due, and those not yet sent
    // go out in this one tick.
    for (; count * frameTime <= performance.now() - started; count++) {
      const frame = frames[count % frames.length]!
      const timestamp = (count * ticksPerFrame) % 2 ** 32
      const payloads = isVideo ? packetizeVp8(frame, count) : [frame]
      for (const payload of payloads) {
        const marker = isVideo && payload === payloads.at(-1)
        const packet = { ssrc: 0, sequence: sequence++ & 0xffff, timestamp, marker, payload }
        producer.receive(packet, 0, isVideo ? undefined : toneLevel)
      }
    }
  }, 20).unref()
}
