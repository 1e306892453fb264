// For the main process and the service only: pages never see the key.
import { createHmac, timingSafeEqual } from 'node:crypto'

export interface MeetingClaims {
  roomId: string
  peerId: string
  autoPubAudio: boolean
  autoPubVideo: boolean
  privilegeLevel: number
  nbf: number
  iat: number
  exp: number
}

const lifetimeSeconds = 86_400

const encode = (part: object) => Buffer.from(JSON.stringify(part)).toString('base64url')
const sign = (key: string, text: string) => createHmac('sha256', key).update(text).digest('base64url')

/** A JSON Web Token that admits one peer to one room of the SFU for a day. */
export function signMeetingToken(key: string, roomId: string, peerId: string, now = Date.now()): string {
  const seconds = Math.floor(now / 1000)
  const claims: MeetingClaims = {
    roomId,
    peerId,
    autoPubAudio: true,
    autoPubVideo: true,
    privilegeLevel: 100,
    nbf: seconds,
    iat: seconds,
    exp: seconds + lifetimeSeconds,
  }
  const text = `${encode({ alg: 'HS256', typ: 'JWT' })}.${encode(claims)}`
  return `${text}.${sign(key, text)}`
}

/** Returns undefined unless the token was signed with this key and is valid now. */
export function readMeetingToken(key: string, token: string): MeetingClaims | undefined {
  const [header, body = '', signature = ''] = token.split('.')
  const given = Buffer.from(signature)
  const expected = Buffer.from(sign(key, `${header}.${body}`))
  if (given.length !== expected.length || !timingSafeEqual(given, expected)) return undefined
  const claims = JSON.parse(Buffer.from(body, 'base64url').toString()) as MeetingClaims
  const seconds = Date.now() / 1000
  return claims.nbf <= seconds && seconds < claims.exp ? claims : undefined
}
