/*
 * Tests how a `Consumer` turns the layers of a `Producer` into one continuous stream, how it asks
 * for key frames and resends, and how `SrtpCipher` copes with late and changed packets.
 * `forwarding` wires a producer to a consumer whose outlet only collects packets, and `sendFrame`
 * feeds it frames of one packet each.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { Consumer } from './consumer'
import { Producer } from './producer'
import { readRtp } from './rtp'
import { SrtpCipher } from './srtp'
import { packetizeVp8 } from './vp8'

// The consumer derives timestamps from `Date.now()`, so the clock is faked and moves only in the
// 100 ms steps of `sendFrame`.
beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

/** A camera with two layers whose counters are unrelated, and are about to wrap around in the first. */
function forwarding() {
  const sent: Buffer[] = []
  const keyFrameRequests: number[] = []
  const producer = new Producer('video', {}, ssrc => keyFrameRequests.push(ssrc))
  const consumer = new Consumer(producer, {
    isConnected: true,
    // Nothing is encrypted here, so `received` can parse the collected packets, resent ones
    // included.
    sendRtp: packet => (sent.push(packet), packet),
    resend: packet => sent.push(packet),
    sendRtcp() {},
  })
  producer.consumers.add(consumer)
  consumer.accept()
  // The third frame of the first layer has count 65,536 and so sequence number 0.
  const counters = [65_534, 300]
  function sendFrame(layer: number, type: 'key' | 'delta'): void {
    vi.advanceTimersByTime(100)
    const count = counters[layer]!++
    // In VP8 the lowest bit of the first byte is 0 for a key frame. The second byte carries the
    // layer, which `received` finds at index 5, behind a descriptor of four bytes.
    const [payload] = packetizeVp8(Buffer.from([type === 'key' ? 0 : 1, layer]), count)
    const packet = { ssrc: 10 + layer, sequence: count & 0xffff, timestamp: count * 9000, marker: true }
    producer.receive({ ...packet, payload: payload! }, layer)
  }
  const received = () =>
    sent.map(readRtp).map(({ sequence, timestamp, payload }) => ({
      sequence,
      timestamp,
      pictureId: payload.readUInt16BE(2) & 0x7fff,
      layer: payload[5],
    }))
  return { consumer, sendFrame, received, keyFrameRequests }
}

it('starts, switches layers and resumes at key frames only, as one stream without gaps', () => {
  const { consumer, sendFrame, received, keyFrameRequests } = forwarding()
  sendFrame(0, 'delta')
  expect(keyFrameRequests).toEqual([10])
  for (const type of ['key', 'delta', 'delta'] as const) sendFrame(0, type)
  // The second layer is now the better one, but it has no key frame yet: one is requested, and the
  // first layer is still forwarded for the next frame.
  sendFrame(1, 'delta')
  sendFrame(0, 'delta')
  expect(keyFrameRequests).toEqual([10, 11])
  sendFrame(1, 'key')
  // Dropped, even though it is a key frame, because the stream has moved to the other layer.
  sendFrame(0, 'key')

  consumer.setPaused(true)
  sendFrame(1, 'key')
  consumer.setPaused(false)
  // Dropped as well, since a resumed stream waits for a key frame; the next one becomes packet 6.
  sendFrame(1, 'delta')
  sendFrame(1, 'key')

  const packets = received()
  expect(packets.map(({ layer }) => layer)).toEqual([0, 0, 0, 0, 1, 1])
  expect(packets.map(({ sequence }) => sequence)).toEqual([1, 2, 3, 4, 5, 6])
  expect(packets.map(({ pictureId }) => pictureId)).toEqual([1, 2, 3, 4, 5, 6])
  expect(packets.slice(1).every(({ timestamp }, before) => timestamp > packets[before]!.timestamp)).toBe(true)
})

it('asks again for a receiver that was not ready for the key frame after a resume', () => {
  const { consumer, sendFrame, keyFrameRequests } = forwarding()
  for (const type of ['delta', 'key', 'delta'] as const) sendFrame(0, type)
  // This comes 200 ms after the first request and is not passed on at once, but it goes out within
  // the next four frames.
  consumer.requestKeyFrame()
  expect(keyFrameRequests).toEqual([10])
  for (let n = 0; n < 4; n++) sendFrame(0, 'delta')
  expect(keyFrameRequests).toEqual([10, 10])
  sendFrame(0, 'key')
  for (let n = 0; n < 6; n++) sendFrame(0, 'delta')
  expect(keyFrameRequests).toEqual([10, 10])
})

it('sends a lost packet again, but no other in its place', () => {
  const { consumer, sendFrame, received } = forwarding()
  for (const type of ['key', 'delta', 'delta'] as const) sendFrame(0, type)
  // 2 + 512 falls into the same history slot as 2 but was never sent, and 9 has an empty slot.
  consumer.resend([2, 2 + 512, 9])
  expect(received().map(({ sequence }) => sequence)).toEqual([1, 2, 3, 2])
})

it('decrypts late packets across the roll-over, and refuses a changed one', () => {
  const master = { key: Buffer.alloc(16, 1), salt: Buffer.alloc(12, 2) }
  const [sender, receiver] = [new SrtpCipher(master), new SrtpCipher(master)]
  const plain = [65_534, 65_535, 0, 1].map(n => Buffer.from([0x80, 100, n >> 8, n, ...Buffer.alloc(20, 7)]))
  const encrypted = plain.map(packet => sender.encryptRtp(packet))
  // Packet 65,535 arrives after packet 0, so it has to be decrypted with the roll-over count from
  // before the wrap.
  for (const n of [0, 2, 1, 3]) expect(receiver.decryptRtp(encrypted[n]!)).toEqual(plain[n])
  // Byte 14 lies behind the 12-byte header, in the encrypted payload.
  encrypted[3]![14]! ^= 1
  expect(() => receiver.decryptRtp(encrypted[3]!)).toThrow()
})
