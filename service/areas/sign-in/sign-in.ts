import { refusal, ServiceError } from '../../core/errors'
import type { Person } from '../people/people'
import { perWorld } from '../../core/state'
import { digits, secret, type World } from '../../core/world'

/** How long a QR code can be scanned, and how long a scanned one waits for its digits. */
const qrLife = 60_000
const digitsLife = 120_000
const smsLife = 5 * 60_000
const smsPause = 60_000
const maxTries = 5

/** A sign-in on one desktop or phone, known to the client as the cookie "sid". */
export interface Session {
  sid: string
  personId: number
}

/** What the client sends with its calls; after a check-in it names the lesson too. */
export interface Bearer {
  sid: string
  personId: number
  lessonId?: string
}

/** A check-in to a lesson, which its socket asks for. */
export interface LessonToken {
  personId: number
  lessonId: string
  time: number
}

/** A QR code on a desktop, from the moment it is shown until it signed somebody in. */
export interface QrCode {
  token: string
  /** A public computer asks for four digits that the phone shows; others wait for a tap on the phone. */
  asksDigits: boolean
  step: 'shown' | 'scanned' | 'confirmed' | 'used' | 'expired'
  personId?: number
  digits: string
  /** Goes with the digits. */
  digitsToken: string
  tries: number
  expiry?: NodeJS.Timeout
  /** Requests that are held until something happens to the code. */
  waiting: Set<() => void>
}

export interface SmsCode {
  phone: string
  code: string
  sentAt: number
  tries: number
}

export interface SignIn {
  sessions: Map<string, Session>
  bearers: Map<string, Bearer>
  /** Proof of a check-in for the lesson socket. */
  lessonTokens: Map<string, LessonToken>
  /** One-time tokens that open the web site signed in. */
  webTokens: Map<string, number>
  qrCodes: Map<string, QrCode>
  smsCodes: Map<string, SmsCode>
}

export const signInOf = perWorld((world): SignIn => {
  const qrCodes = new Map<string, QrCode>()
  // Releases the requests that wait for a scan.
  world.discarded.addEventListener('abort', () => qrCodes.forEach(code => moveQrCode(code, 'expired')))
  return {
    sessions: new Map(),
    bearers: new Map(),
    lessonTokens: new Map(),
    webTokens: new Map(),
    qrCodes,
    smsCodes: new Map(),
  }
})

export function startSession(world: World, person: Person): Session {
  const session = { sid: secret(), personId: person.id }
  signInOf(world).sessions.set(session.sid, session)
  return session
}

export function issueBearer(world: World, session: Session, lessonId?: string): string {
  const token = secret()
  signInOf(world).bearers.set(token, {
    sid: session.sid,
    personId: session.personId,
    ...(lessonId !== undefined && { lessonId }),
  })
  return token
}

/** Signs out: the cookie and every bearer that came from it are void. */
export function endSession(world: World, sid: string): void {
  signInOf(world).sessions.delete(sid)
  for (const [token, bearer] of signInOf(world).bearers)
    if (bearer.sid === sid) signInOf(world).bearers.delete(token)
}

// ── QR code ─────────────────────────────────────────────────────────────────────────────────────────────

export function issueQrCode(world: World): QrCode {
  const code: QrCode = {
    token: secret(),
    asksDigits: false,
    step: 'shown',
    digits: digits(4),
    digitsToken: secret(),
    tries: 0,
    waiting: new Set(),
  }
  const [oldest] = signInOf(world).qrCodes.keys()
  if (oldest && signInOf(world).qrCodes.size >= 200) signInOf(world).qrCodes.delete(oldest)
  signInOf(world).qrCodes.set(code.token, code)
  expireAfter(code, qrLife)
  return code
}

function expireAfter(code: QrCode, life: number): void {
  clearTimeout(code.expiry)
  code.expiry = setTimeout(() => moveQrCode(code, 'expired'), life).unref()
}

export function moveQrCode(code: QrCode, step: QrCode['step']): void {
  if (step === 'expired' && code.step === 'used') return
  code.step = step
  if (step === 'used' || step === 'expired') clearTimeout(code.expiry)
  for (const wake of [...code.waiting]) wake()
}

/** Resolves when the code reaches one of these steps, or the caller disconnects. */
function reached(code: QrCode, steps: QrCode['step'][], hungUp: AbortSignal): Promise<void> {
  return new Promise(resolve => {
    const check = () => {
      if (!steps.includes(code.step) && !hungUp.aborted) return
      code.waiting.delete(check)
      hungUp.removeEventListener('abort', check)
      resolve()
    }
    code.waiting.add(check)
    hungUp.addEventListener('abort', check)
    check()
  })
}

const expired = () => new ServiceError(refusal.codeExpired, '二维码已过期')

function findQrCode(world: World, token: string): QrCode {
  const code = signInOf(world).qrCodes.get(token)
  if (!code || code.step === 'expired' || code.step === 'used') throw expired()
  return code
}

/** The phone read the code. */
export function scanQrCode(world: World, token: string, person: Person): QrCode {
  const code = findQrCode(world, token)
  if (code.step !== 'shown' && code.personId !== person.id) throw expired()
  code.personId = person.id
  moveQrCode(code, 'scanned')
  return code
}

/** The user confirmed on the phone. */
export function confirmQrCode(world: World, token: string, person: Person): void {
  const code = findQrCode(world, token)
  if (code.personId !== person.id || code.asksDigits) throw new ServiceError(refusal.notAllowed, '请先扫码')
  moveQrCode(code, 'confirmed')
}

/** The desktop's long poll. Resolves with the person who confirmed the sign-in. */
export async function awaitConfirmation(world: World, token: string, hungUp: AbortSignal): Promise<Person> {
  const code = findQrCode(world, token)
  await reached(code, ['confirmed', 'used', 'expired'], hungUp)
  if (hungUp.aborted || code.step !== 'confirmed') throw expired()
  moveQrCode(code, 'used')
  return world.people.get(code.personId!)!
}

/** The long poll of a public computer: the token that goes with the digits, once the code was scanned. */
export async function awaitScan(world: World, token: string, hungUp: AbortSignal): Promise<string> {
  const code = findQrCode(world, token)
  code.asksDigits = true
  await reached(code, ['scanned', 'used', 'expired'], hungUp)
  if (hungUp.aborted || code.step !== 'scanned') throw expired()
  expireAfter(code, digitsLife)
  return code.digitsToken
}

/** Callers tell an expired code (HTTP 400) from a wrong one (any other failure) by the status alone. */
export function signInWithDigits(world: World, digitsToken: string, typed: string): Person {
  const code = [...signInOf(world).qrCodes.values()].find(one => one.digitsToken === digitsToken)
  if (!code || code.step !== 'scanned') {
    throw new ServiceError(refusal.codeExpired, '二维码已过期', { status: 400 })
  }
  if (typed !== code.digits) {
    if (++code.tries >= maxTries) moveQrCode(code, 'expired')
    throw new ServiceError(refusal.wrongCode, '验证码错误', { status: 403 })
  }
  moveQrCode(code, 'used')
  return world.people.get(code.personId!)!
}

// ── Account ─────────────────────────────────────────────────────────────────────────────────────────────

export function sendSms(world: World, phone: string): SmsCode {
  const before = signInOf(world).smsCodes.get(phone)
  if (before && Date.now() - before.sentAt < smsPause) {
    throw new ServiceError(refusal.tooOften, '验证码发送过于频繁', { data: { resultCode: 1 } })
  }
  if (![...world.people.values()].some(person => person.phone === phone)) {
    throw new ServiceError(refusal.notAllowed, '该手机号未绑定账号')
  }
  const sms = { phone, code: digits(6), sentAt: Date.now(), tries: 0 }
  signInOf(world).smsCodes.set(phone, sms)
  return sms
}

const wrongAccount = () => new ServiceError(refusal.notAllowed, '账号密码不匹配', { status: 401 })

export function signInWithPassword(
  world: World,
  account: { phone: string } | { email: string },
  password: string,
): Person {
  const person = [...world.people.values()].find(one =>
    'phone' in account ? one.phone === account.phone : one.email === account.email.toLowerCase(),
  )
  if (!person || person.password !== password) throw wrongAccount()
  return person
}

export function signInWithSms(world: World, phone: string, typed: string): Person {
  const sms = signInOf(world).smsCodes.get(phone)
  const valid = sms && Date.now() - sms.sentAt < smsLife && sms.tries < maxTries
  if (!valid || sms.code !== typed) {
    if (sms) sms.tries++
    throw new ServiceError(refusal.wrongCode, '验证码错误')
  }
  signInOf(world).smsCodes.delete(phone)
  return [...world.people.values()].find(person => person.phone === phone)!
}

/** A token that opens the web site in a browser, signed in as the session's owner, once. */
export function issueWebToken(world: World, person: Person): string {
  const token = secret()
  signInOf(world).webTokens.set(token, person.id)
  return token
}
