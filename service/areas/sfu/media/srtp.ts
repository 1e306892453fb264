// SRTP with AES-128-GCM (RFC 7714) on Node's own cipher, which is fast enough for a dozen members.
import { createCipheriv, createDecipheriv } from 'node:crypto'
import { headerSizeOf, sequenceDistance } from './rtp'

const tagSize = 16
/**
 * The packet header and the sender's SSRC stay readable, but are authenticated.
 */
const rtcpHeaderSize = 8
const encryptedFlag = 0x8000_0000

interface Keys {
  key: Buffer
  salt: Buffer
}

/**
 * The key derivation of SRTP: the key stream of AES in counter mode, obtained by encrypting zeros.
 * The label changes one byte of the start value, so each label gives an unrelated key or salt.
 */
function derive(master: Keys, label: number, size: number): Buffer {
  const counter = Buffer.alloc(16)
  master.salt.copy(counter)
  counter[7]! ^= label
  return createCipheriv('aes-128-ctr', master.key, counter).update(Buffer.alloc(size))
}

/**
 * Two zero bytes, the SSRC and a 48-bit index, mixed with the salt. A nonce must not repeat under
 * one key, so the index has to grow with each new packet of an SSRC.
 */
function nonce({ salt }: Keys, ssrc: number, index: number): Buffer {
  const value = Buffer.alloc(12)
  value.writeUInt32BE(ssrc, 2)
  value.writeUIntBE(index, 6, 6)
  for (let at = 0; at < value.length; at++) value[at]! ^= salt[at]!
  return value
}

function seal(keys: Keys, iv: Buffer, authenticated: Buffer, plain: Buffer): Buffer[] {
  const cipher = createCipheriv('aes-128-gcm', keys.key, iv).setAAD(authenticated)
  // The tag exists only after `final`, so the order matters.
  return [cipher.update(plain), cipher.final(), cipher.getAuthTag()]
}

function open(keys: Keys, iv: Buffer, authenticated: Buffer, sealed: Buffer): Buffer {
  const decipher = createDecipheriv('aes-128-gcm', keys.key, iv, { authTagLength: tagSize })
  decipher.setAAD(authenticated).setAuthTag(sealed.subarray(-tagSize))
  const plain = decipher.update(sealed.subarray(0, -tagSize))
  // Throws if the tag does not match, before the plain text is handed out.
  decipher.final()
  return plain
}

/** One direction of a transport. Decrypting throws for a packet that is not authentic. */
export class SrtpCipher {
  private readonly rtp: Keys
  private readonly rtcp: Keys
  /** The highest packet index so far, by SSRC: the sequence number with its roll-overs. */
  private readonly indexes = new Map<number, number>()
  private rtcpIndex = 0

  constructor(master: Keys) {
    this.rtp = { key: derive(master, 0, 16), salt: derive(master, 2, 12) }
    this.rtcp = { key: derive(master, 3, 16), salt: derive(master, 5, 12) }
  }

  encryptRtp(packet: Buffer): Buffer {
    return this.transformRtp(packet, (...parts) => seal(this.rtp, ...parts))
  }

  decryptRtp(packet: Buffer): Buffer {
    return this.transformRtp(packet, (...parts) => [open(this.rtp, ...parts)])
  }

  encryptRtcp(packet: Buffer): Buffer {
    const header = packet.subarray(0, rtcpHeaderSize)
    const trailer = Buffer.alloc(4)
    // The index grows before use, so the first packet has 1. Trailer and nonce must carry the same
    // value, as the receiver rebuilds the nonce from the trailer.
    trailer.writeUInt32BE(encryptedFlag + ++this.rtcpIndex)
    const iv = nonce(this.rtcp, packet.readUInt32BE(4), this.rtcpIndex)
    const sealed = seal(this.rtcp, iv, Buffer.concat([header, trailer]), packet.subarray(rtcpHeaderSize))
    return Buffer.concat([header, ...sealed, trailer])
  }

  decryptRtcp(packet: Buffer): Buffer {
    const header = packet.subarray(0, rtcpHeaderSize)
    const trailer = packet.subarray(-4)
    const iv = nonce(this.rtcp, packet.readUInt32BE(4), trailer.readUInt32BE() % encryptedFlag)
    const plain = open(this.rtcp, iv, Buffer.concat([header, trailer]), packet.subarray(rtcpHeaderSize, -4))
    return Buffer.concat([header, plain])
  }

  private transformRtp(packet: Buffer, transform: (iv: Buffer, header: Buffer, body: Buffer) => Buffer[]) {
    const ssrc = packet.readUInt32BE(8)
    const sequence = packet.readUInt16BE(2)
    const highest = this.indexes.get(ssrc) ?? sequence
    // Extends the 16-bit sequence number by its distance from the highest one. After 65535,
    // sequence 0 gives 65536; a late 65534 still gives 65534.
    const index = highest + sequenceDistance(sequence, highest % 0x1_0000)
    const header = packet.subarray(0, headerSizeOf(packet))
    const body = transform(nonce(this.rtp, ssrc, index), header, packet.subarray(header.length))
    // Comes after the transform, so that a packet that fails authentication throws first and
    // cannot move the index. A late packet does not lower it.
    this.indexes.set(ssrc, Math.max(index, highest))
    return Buffer.concat([header, ...body])
  }
}
