/*
 * Registers the `/_control` routes, which inspect the service and provoke events in it: pushed
 * messages, failures, updates and sign-in steps. Handlers take their fields from the call, find
 * the person or code they name, and then use the same world functions or service objects that hold
 * the state. `world` is the edition being addressed, while the journal, faults and updates belong
 * to the whole service. Input that names nothing known is refused with status 400.
 */
import type { IncomingMessage } from '@/shared/lesson-messages'
import { ServiceError } from '../core/errors'
import type { Fault } from '../core/faults'
import type { Call, Router } from '../core/router'
import type { Person } from '../world/people'
import { confirmQrCode, endSession, moveQrCode, scanQrCode, type QrCode } from '../world/sign-in'

/**
 * Returns the error instead of throwing it, so that `throw wrong(…)` at the call also tells
 * TypeScript that the checked value exists.
 */
const wrong = (message: string) => new ServiceError(400, message, { status: 400 })

/** Somebody by id, phone, e-mail or name. */
function findPerson({ world, text }: Call): Person {
  const wanted = text('person')
  // The match is exact, and the id is compared as text. If two people share a name, the first in
  // the map is taken, so an id is the surer choice.
  const found = [...world.people.values()].find(({ id, phone, email, name }) =>
    [String(id), phone, email, name].includes(wanted),
  )
  if (!found) throw wrong(`no person "${wanted}"`)
  return found
}

/** The QR code of this token, or the newest one. */
function findCode({ world, text }: Call): QrCode {
  const codes = world.signIn.qrCodes
  // A map keeps the order of insertion, so the last value is the newest code. A token that is
  // given but unknown is refused and does not fall back to the newest.
  const code = text('token') ? codes.get(text('token')) : [...codes.values()].at(-1)
  if (!code) throw wrong('no such code')
  return code
}

/**
 * The console: what a person or a test does to the service from behind. Every call belongs to the edition
 * whose host it names.
 */
export function controlRoutes(routes: Router): void {
  routes.open('GET', '/_control/log', ({ service, number }) => service.journal.read(number('since')))

  routes.open('GET', '/_control/state', ({ service, world, sockets }) => ({
    editions: [...service.editions.values()].map(({ world: { edition, host } }) => ({ edition, host })),
    host: world.host,
    people: [...world.people.values()].map(({ id, identityId, name, phone, email, password, note }) => {
      return { id, identityId, name, phone, email, password, note }
    }),
    qrCodes: [...world.signIn.qrCodes.values()].map(({ token, step, asksDigits, digits, personId }) => {
      // Before anybody has scanned the code there is no personId; 0 then stands for nobody and the
      // name becomes null.
      return { token, step, asksDigits, digits, person: world.people.get(personId ?? 0)?.name ?? null }
    }),
    sms: [...world.signIn.smsCodes.values()],
    lessons: [...world.lessons.values()].map(lesson => ({
      id: lesson.id,
      title: lesson.title,
      classroom: world.classrooms.get(lesson.classroomId)!.name,
      inviteCode: lesson.inviteCode,
      startedAt: lesson.startedAt,
      endedAt: lesson.endedAt ?? null,
      announced: lesson.announcedBy !== 0,
      checkins: lesson.checkins.size,
      connected: sockets.in(lesson.id).map(({ person, role }) => ({ name: person?.name, role })),
    })),
    faults: service.faults.pending,
    update: { ...service.updates.offer, number: service.updates.version },
    megabytes: Math.round(process.memoryUsage.rss() / 1024 ** 2),
  }))

  /** Says something in a lesson as the service: to everybody, to one role, or to one identity id. */
  routes.open('POST', '/_control/push', ({ world, sockets, text, number, request }) => {
    const { message } = request.fields as { message?: IncomingMessage }
    if (!world.lessons.has(text('lessonId'))) throw wrong('no such lesson')
    // Only the op is checked; the rest of the message goes out as it came.
    if (typeof message?.op !== 'string') throw wrong('the message needs an op')
    const role = text('role')
    const identityId = number('identityId')
    // Filters are added only when given. A role other than `addin` or `student` adds none, while
    // an identityId of 0 still counts as a filter.
    sockets.push(text('lessonId'), message, {
      ...((role === 'addin' || role === 'student') && { role }),
      ...(identityId !== undefined && { identityId }),
    })
  })

  routes.open('POST', '/_control/cut', ({ sockets, text }) => ({ dropped: sockets.cut(text('lessonId')) }))

  routes.open('POST', '/_control/fail', ({ service, text, number, flag }) => {
    if (!text('path').startsWith('/')) throw wrong('path?')
    const fault: Fault = { path: text('path'), times: number('times') ?? 1 }
    if (text('host')) fault.host = text('host')
    // The first one given wins, in the order status, code, delayMs, drop: status 500 together with
    // code 50000 sets only the status. A 0 counts as not given.
    const [status, code, delayMs] = [number('status'), number('code'), number('delayMs')]
    if (status) fault.status = status
    else if (code) fault.code = code
    else if (delayMs) fault.delayMs = delayMs
    else if (flag('drop')) fault.drop = true
    else throw wrong('one of status, code, delayMs, drop?')
    service.faults.add(fault)
  })

  /** The next version of the client: which there is, and what happens to it on its way. */
  routes.open('POST', '/_control/offer-update', ({ service, text, number }) => {
    // find returns the literal type or undefined, so the text is checked and narrowed in one step.
    const version = (['none', 'minor', 'major'] as const).find(name => name === text('version'))
    if (!version) throw wrong('version: none, minor or major?')
    const fault = (['signature', 'cut'] as const).find(name => name === text('fault'))
    // Replaces the former offer as a whole, so a fault left out now is gone. The version in the
    // reply is read afterwards and reflects the new offer.
    service.updates.offer = { version, fault, takes: number('takes') ?? 2000 }
    return { version: service.updates.version }
  })

  routes.open('POST', '/_control/reset', ({ service }) => service.reset())

  // ── Sign-in ───────────────────────────────────────────────────────────────────────────────────────────

  routes.open('GET', '/_control/sms', ({ world, text }) => {
    const sms = world.signIn.smsCodes.get(text('phone'))
    if (!sms) throw wrong('nothing was sent there')
    return sms
  })

  routes.open('POST', '/_control/scan', call => {
    // Takes the same path as a scan by a phone, and returns the digits so that a test can type
    // them.
    const code = scanQrCode(call.world, findCode(call).token, findPerson(call))
    return { token: code.token, digits: code.digits }
  })

  routes.open('POST', '/_control/confirm', call => {
    const code = findCode(call)
    // Whoever scanned the code confirms it; the `person` field matters only while nobody has.
    const person = call.world.people.get(code.personId ?? 0) ?? findPerson(call)
    // A code that is still only shown is scanned first, so one call can do the whole sign-in.
    if (code.step === 'shown') scanQrCode(call.world, code.token, person)
    confirmQrCode(call.world, code.token, person)
  })

  routes.open('GET', '/_control/digits', call => ({ digits: findCode(call).digits }))

  routes.open('POST', '/_control/expire', call => moveQrCode(findCode(call), 'expired'))

  /** Every sign-in of somebody ends, as after a password change: his next call is refused. */
  routes.open('POST', '/_control/sign-out', call => {
    // One person can have several sessions, and each is ended by its own sid. A map allows entries
    // to be removed while it is being walked through.
    const { id } = findPerson(call)
    for (const { sid, personId } of call.world.signIn.sessions.values()) {
      if (personId === id) endSession(call.world, sid)
    }
  })
}
