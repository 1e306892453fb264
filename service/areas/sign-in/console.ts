/*
 * Plays the phone's part in a sign-in through open control calls, so that a QR code can be
 * scanned, confirmed or expired without a device. Two lookups resolve the person and the code from
 * the request, and the steps themselves are done by the same functions that hold the sign-in
 * state. It also lists codes and sent messages for the console.
 */
import { badRequest } from '../../core/errors'
import type { Call, Router } from '../../core/router'
import type { Person } from '../people/people'
import { confirmQrCode, endSession, moveQrCode, scanQrCode, signInOf, type QrCode } from './sign-in'

/** Somebody by id, phone, e-mail or name. */
function findPerson({ world, text }: Call): Person {
  const wanted = text('person')
  // Compares for equality, not for a part of the text, and takes the first match when two people
  // share a name.
  const found = [...world.people.values()].find(({ id, phone, email, name }) =>
    [String(id), phone, email, name].includes(wanted),
  )
  if (!found) throw badRequest(`no person "${wanted}"`)
  return found
}

/** The QR code of this token, or the newest one. */
function findCode({ world, text }: Call): QrCode {
  const codes = signInOf(world).qrCodes
  // A Map keeps the order of insertion, so its last value is the code issued last.
  const code = text('token') ? codes.get(text('token')) : [...codes.values()].at(-1)
  if (!code) throw badRequest('no such code')
  return code
}

export const signInConsoleState = ({ world }: Call) => ({
  qrCodes: [...signInOf(world).qrCodes.values()].map(({ token, step, asksDigits, digits, personId }) => {
    // A code that nobody has scanned has no personId, and its person is then shown as null.
    return { token, step, asksDigits, digits, person: world.people.get(personId ?? 0)?.name ?? null }
  }),
  sms: [...signInOf(world).smsCodes.values()],
})

/** Console calls that do what a phone would do during a sign-in. */
export function signInConsoleRoutes(routes: Router): void {
  routes.open('GET', '/_control/sms', ({ world, text }) => {
    const sms = signInOf(world).smsCodes.get(text('phone'))
    if (!sms) throw badRequest('nothing was sent there')
    return sms
  })

  routes.open('POST', '/_control/scan', call => {
    const code = scanQrCode(call.world, findCode(call).token, findPerson(call))
    return { token: code.token, digits: code.digits }
  })

  routes.open('POST', '/_control/confirm', call => {
    const code = findCode(call)
    // Whoever scanned the code confirms it; the person in the request matters only when there is
    // none yet.
    const person = call.world.people.get(code.personId ?? 0) ?? findPerson(call)
    // Lets one call do both steps: a code that is still only shown is scanned first.
    if (code.step === 'shown') scanQrCode(call.world, code.token, person)
    confirmQrCode(call.world, code.token, person)
  })

  routes.open('GET', '/_control/digits', call => ({ digits: findCode(call).digits }))

  routes.open('POST', '/_control/expire', call => moveQrCode(findCode(call), 'expired'))

  /** Ends all sessions of a person, as a password change does. */
  routes.open('POST', '/_control/sign-out', call => {
    const { id } = findPerson(call)
    for (const { sid, personId } of signInOf(call.world).sessions.values()) {
      // A person may have several sessions, so the loop goes on after a match.
      if (personId === id) endSession(call.world, sid)
    }
  })
}
