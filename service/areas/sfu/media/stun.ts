// The part of STUN (RFC 8489) that an ICE-lite server needs: it only answers binding requests.
import { createHmac, timingSafeEqual } from 'node:crypto'
import type { RemoteInfo } from 'node:dgram'
import { crc32 } from 'node:zlib'

const headerSize = 20
const bindingRequest = 0x0001
const bindingSuccess = 0x0101
const Attribute = {
  username: 0x06,
  integrity: 0x08,
  mappedAddress: 0x20,
  useCandidate: 0x25,
  fingerprint: 0x8028,
}

export interface BindingRequest {
  /** Our own half of the user name. */
  username: string
  /** The client wants media on this path. */
  nominates: boolean
  isSignedWith: (password: string) => boolean
}

/**
 * Collects attributes up to the integrity one and stops there, since what follows is not covered
 * by the signature. A request without that attribute gives undefined. The caller still has to
 * check the signature with the password that belongs to the user name.
 */
export function readBindingRequest(message: Buffer): BindingRequest | undefined {
  if (message.readUInt16BE(0) !== bindingRequest) return undefined
  let username = ''
  let nominates = false
  for (let at = headerSize; at + 4 <= message.length;) {
    const type = message.readUInt16BE(at)
    const value = message.subarray(at + 4, at + 4 + message.readUInt16BE(at + 2))
    if (type === Attribute.username) username = value.toString().split(':')[0]!
    if (type === Attribute.useCandidate) nominates = true
    if (type === Attribute.integrity) {
      const signed = message.subarray(0, at)
      return { username, nominates, isSignedWith: key => timingSafeEqual(value, integrityOf(signed, key)) }
    }
    // Values are padded to four bytes, which their length leaves out: 9 bytes take 12, plus 4 for
    // the type and length.
    at += 4 + Math.ceil(value.length / 4) * 4
  }
  return undefined
}

export function bindingResponse(request: Buffer, { address, port }: RemoteInfo, password: string): Buffer {
  // The copied header keeps the transaction id, by which the client matches the answer to its
  // request.
  const header = Buffer.from(request.subarray(0, headerSize))
  header.writeUInt16BE(bindingSuccess, 0)
  const cookie = header.subarray(4, 8)
  // Address and port are XORed with the cookie, as the attribute demands. This handles IPv4 only.
  const ip = address.split('.').map((part, index) => Number(part) ^ cookie[index]!)
  const mapped = Buffer.from([0, 1, (port >> 8) ^ cookie[0]!, (port & 0xff) ^ cookie[1]!, ...ip])

  const unsigned = append(header, Attribute.mappedAddress, mapped)
  // Integrity covers all that precedes it and the fingerprint covers integrity too, so this order
  // is fixed.
  const signed = append(unsigned, Attribute.integrity, integrityOf(unsigned, password))
  const fingerprint = Buffer.alloc(4)
  fingerprint.writeUInt32BE((crc32(sizedFor(signed, 4)) ^ 0x5354554e) >>> 0)
  return append(signed, Attribute.fingerprint, fingerprint)
}

/** A copy whose length field already counts one more attribute of this size. */
function sizedFor(message: Buffer, valueSize: number): Buffer {
  const copy = Buffer.from(message)
  copy.writeUInt16BE(message.length - headerSize + 4 + valueSize, 2)
  return copy
}

const integrityOf = (message: Buffer, password: string) =>
  createHmac('sha1', password).update(sizedFor(message, 20)).digest()

/**
 * Adds no padding, so the value's size must be a multiple of four, as 8, 20 and 4 are here.
 */
const append = (message: Buffer, type: number, value: Buffer) =>
  Buffer.concat([
    sizedFor(message, value.length),
    Buffer.from([type >> 8, type & 0xff, 0, value.length]),
    value,
  ])
