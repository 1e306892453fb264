/**
 * Reads the RTCP that comes in from a peer and builds the few packets that the server sends
 * itself. The reader walks a decrypted compound packet and yields one item for each part it knows,
 * skipping the rest. The builders share one function that lays out 32-bit words, and their result
 * is still unencrypted.
 */
export interface SenderReport {
  /** The sender's wall clock, in NTP format. */
  clock: Buffer
  timestamp: number
}

export type Feedback = { ssrc: number } & (
  { type: 'keyFrame' } | { type: 'lost'; sequences: number[] } | ({ type: 'senderReport' } & SenderReport)
)

const Type = { senderReport: 200, transportFeedback: 205, payloadFeedback: 206 }
const Format = { nack: 1, pli: 1, fir: 4, remb: 15 }
const serverSsrc = 1

/** What a forwarder acts on in a compound packet. */
export function* readRtcp(data: Buffer): Generator<Feedback> {
  for (let at = 0; at + 4 <= data.length;) {
    // The length field counts 32-bit words less one, so 6 means 28 bytes. The first argument is
    // evaluated before `at` moves on.
    const packet = data.subarray(at, (at += 4 + 4 * data.readUInt16BE(at + 2)))
    const format = packet[0]! & 0x1f
    if (packet[1] === Type.senderReport) {
      const report = { clock: packet.subarray(8, 16), timestamp: packet.readUInt32BE(16) }
      yield { type: 'senderReport', ssrc: packet.readUInt32BE(4), ...report }
    } else if (packet[1] === Type.transportFeedback && format === Format.nack) {
      yield { type: 'lost', ssrc: packet.readUInt32BE(8), sequences: [...lostSequences(packet)] }
    } else if (packet[1] === Type.payloadFeedback && [Format.pli, Format.fir].includes(format)) {
      // A PLI names the stream in its header, a FIR in its first entry, four bytes later.
      yield { type: 'keyFrame', ssrc: packet.readUInt32BE(format === Format.pli ? 8 : 12) }
    }
  }
}

function* lostSequences(nack: Buffer): Generator<number> {
  for (let at = 12; at + 4 <= nack.length; at += 4) {
    const first = nack.readUInt16BE(at)
    // The shift makes room for `first` itself as bit 0. With first 65535 and a mask of 1, this
    // yields 65535 and 0.
    const mask = (nack.readUInt16BE(at + 2) << 1) | 1
    for (let bit = 0; bit <= 16; bit++) if (mask & (1 << bit)) yield (first + bit) & 0xffff
  }
}

function write(type: number, format: number, words: number[]): Buffer {
  const packet = Buffer.alloc(4 + 4 * words.length)
  packet.set([0x80 | format, type, 0, words.length])
  // Bitwise operators give signed numbers, and a negative one would throw here.
  words.forEach((word, index) => packet.writeUInt32BE(word >>> 0, 4 + 4 * index))
  return packet
}

export const keyFrameRequest = (ssrc: number) => write(Type.payloadFeedback, Format.pli, [serverSsrc, ssrc])

export const senderReport = (
  ssrc: number,
  { clock, timestamp }: SenderReport,
  packets: number,
  bytes: number,
) =>
  write(Type.senderReport, 0, [ssrc, clock.readUInt32BE(0), clock.readUInt32BE(4), timestamp, packets, bytes])

/** Allows the sender 4 Mbit/s. Without such a message it stays at its start bit rate. */
export function bandwidthEstimate(ssrcs: number[]): Buffer {
  const name = Buffer.from('REMB').readUInt32BE()
  const [exponent, mantissa] = [4, 250_000]
  // The rate is mantissa times two to the exponent: 250,000 * 16 = 4,000,000.
  const estimate = (ssrcs.length << 24) | (exponent << 18) | mantissa
  return write(Type.payloadFeedback, Format.remb, [serverSsrc, 0, name, estimate, ...ssrcs])
}
