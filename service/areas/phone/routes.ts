import { refusal, ServiceError } from '../../core/errors'
import type { Call, Router } from '../../core/router'
import { acceptInvitation } from '../director-lessons/guests'
import { joinClassroom } from '../lessons/lessons'
import type { Person } from '../people/people'
import { nextTime, reservationsOf } from '../reservations/reservations'
import {
  confirmQrCode,
  scanQrCode,
  signInOf,
  startSession,
  moveQrCode,
  type QrCode,
} from '../sign-in/sign-in'
import { visibleCodes } from './visible-codes'

const scanState = ({ step, asksDigits, digits }: QrCode) => ({
  step,
  // Nobody knows how the desktop signs in until it has asked.
  digits: asksDigits && step === 'scanned' ? digits : null,
})

const playable = ({ id, name, avatar, occupation, note = '' }: Person) => ({
  id,
  name,
  avatar,
  occupation,
  note,
})

function findCode({ world, text }: Call): QrCode {
  const code = signInOf(world).qrCodes.get(text('token'))
  if (!code) throw new ServiceError(refusal.codeExpired, 'expired', { status: 404 })
  return code
}

/**
 * What the phone page needs beside the service's own calls: to be any of the people here, and to be the
 * phone that scans the code on a desktop.
 */
export function phoneRoutes(routes: Router): void {
  routes.open('GET', '/phone/calls/people', ({ world }) => ({
    school: world.university.name,
    people: [...world.people.values()].map(playable),
  }))

  routes.open('POST', '/phone/calls/sign-in', ({ world, number }) => {
    const person = world.people.get(number('personId') ?? 0)
    if (!person) throw new ServiceError(refusal.notAllowed, 'nobody has this id', { status: 404 })
    return { session: startSession(world, person).sid, person: playable(person) }
  })

  routes.signedIn('GET', '/phone/calls/codes', ({ service }) => visibleCodes(service))

  routes.signedIn('POST', '/phone/calls/scan', call => {
    scanQrCode(call.world, call.text('token'), call.person)
    return scanState(findCode(call))
  })

  routes.signedIn('GET', '/phone/calls/scan', call => scanState(findCode(call)))

  routes.signedIn('POST', '/phone/calls/confirm', call => {
    // Nobody would be signed in by a code that its client has dropped.
    if (findCode(call).waiting.size === 0) moveQrCode(findCode(call), 'expired')
    confirmQrCode(call.world, call.text('token'), call.person)
    return scanState(findCode(call))
  })

  /** Joins the class of a scheduled lesson, or as a director's guest; the answer is empty for any other code. */
  routes.signedIn('POST', '/phone/calls/join-class', ({ world, person, text }) => {
    const reservation = [...reservationsOf(world).values()].find(({ code }) => code === text('code'))
    if (!reservation) return acceptInvitation(world, person, text('code')) ?? {}
    const classroom = world.classrooms.get(reservation.classroomId)!
    if (!classroom.members.has(person.id)) joinClassroom(world, classroom, person)
    return { classroom: classroom.name, title: reservation.title, time: nextTime(reservation) }
  })

  /** Text messages that this person's phone has got. */
  routes.signedIn('GET', '/phone/calls/sms', ({ world, person }) => {
    const sms = signInOf(world).smsCodes.get(person.phone)
    return sms ? [{ code: sms.code, sentAt: sms.sentAt }] : []
  })

  /** Verifies the school identity. */
  routes.signedIn('POST', '/phone/calls/bind', ({ person }) => {
    person.bound = true
  })
}
