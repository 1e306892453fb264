/*
 * Maps the sign-in calls to the steps that keep codes and sessions. A client can show a QR code
 * and wait for its confirmation, type digits after a scan, or use a password or an SMS code. Each
 * of these ways ends in the same welcome step, which puts a cookie and a bearer on the reply.
 */
import { refusal, ServiceError } from '../../core/errors'
import type { Call, Router } from '../../core/router'
import { userRecord, type Person } from '../people/people'
import {
  awaitConfirmation,
  awaitScan,
  endSession,
  issueBearer,
  issueQrCode,
  sendSms,
  signInWithDigits,
  signInWithPassword,
  signInWithSms,
  startSession,
} from './sign-in'

/** A persistent cookie, valid for two weeks. */
export const sessionCookie = (sid: string): string =>
  `sid=${sid}; Path=/; HttpOnly; Secure; SameSite=None; Max-Age=1209600`

/** Starts a session, and sets its cookie and bearer on the reply. */
function welcome(call: Call, person: Person): { userId: number } {
  // Comes first, because both the cookie and the bearer are made from this session.
  const session = startSession(call.world, person)
  call.reply['Set-Cookie'] = sessionCookie(session.sid)
  call.reply['set-auth'] = issueBearer(call.world, session)
  return { userId: person.id }
}

/**
 * Callers ignore the result, so a refusal can stop them only by being thrown.
 */
const checkCaptcha = (call: Call) =>
  call.service.captcha.check({
    ticket: call.text('ticket'),
    rand: call.text('rand'),
    hcaptchaToken: call.text('hcaptchaToken'),
  })

/** Ways to sign in with an account, as the client numbers them. */
const byPhone = 1
const byEmail = 2
const bySms = 3

export function signInRoutes(routes: Router): void {
  routes.open('GET', '/api/v3/user/login/pre-info', ({ world, request }) => {
    const { token } = issueQrCode(world)
    return { token, qrImage: `${request.base}/qr/sign-in/${token}.png` }
  })

  routes.open('POST', '/api/v3/user/login', async call => {
    // Held until the code is confirmed; the session starts only after that. The hung-up signal
    // goes along so that the wait can take account of a caller who has left.
    const person = await awaitConfirmation(call.world, call.text('token'), call.request.hungUp)
    return welcome(call, person)
  })

  // Waits only for the scan and starts no session. The token it returns is the one to send with
  // the digits.
  routes.open('POST', '/api/v3/user/login/wait-for-scan', async ({ world, text, request }) => ({
    token: await awaitScan(world, text('token'), request.hungUp),
  }))

  routes.open('POST', '/api/v3/user/login/login-with-code', call =>
    welcome(call, signInWithDigits(call.world, call.text('token'), call.text('code'))),
  )

  routes.open('POST', '/api/v3/user/login/app', call => {
    const { world } = call
    const type = call.number('type')
    // Handled before the CAPTCHA, which this way does not ask for here: it was checked when the
    // code was sent.
    if (type === bySms)
      return welcome(call, signInWithSms(world, call.text('phoneNumber'), call.text('code')))
    // Refused before the CAPTCHA check, so an unknown type does not use up a solved one.
    if (type !== byPhone && type !== byEmail) throw new ServiceError(refusal.notAllowed, '未知的登录方式')
    checkCaptcha(call)
    const account = type === byPhone ? { phone: call.text('phoneNumber') } : { email: call.text('email') }
    return welcome(call, signInWithPassword(world, account, call.text('password')))
  })

  routes.open('POST', '/api/v3/user/code/send', call => {
    // Must come before the sending, or messages could be had without a CAPTCHA.
    checkCaptcha(call)
    sendSms(call.world, call.text('phoneNumber'))
  })

  routes.signedIn('POST', '/api/v3/user/logout', ({ world, session, reply }) => {
    endSession(world, session.sid)
    // A browser drops a cookie when one of the same name and path arrives with a Max-Age of 0.
    reply['Set-Cookie'] = 'sid=; Path=/; HttpOnly; Secure; SameSite=None; Max-Age=0'
  })

  routes.signedIn('GET', '/api/v3/user/basic-info', ({ world, person }) => userRecord(world, person))
}
