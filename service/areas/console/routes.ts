/*
 * Gives developers and tests a handle on the running service: they read its journal and state,
 * push messages into lessons, cut connections, plan faults, offer updates and reset it. The calls
 * are open, without sign-in, and mostly translate request fields into one call on the service or
 * its sockets. Fields are checked first, so a bad request changes nothing.
 */
import type { IncomingMessage } from '@/shared/lesson-messages'
import { mergeFields } from '../../core/area'
import { badRequest } from '../../core/errors'
import type { Fault } from '../../core/faults'
import type { Call, Router } from '../../core/router'
import { chosenLesson } from '../simulated-class/routes'

/**
 * Lists the hosts of all editions, but host alone belongs to the edition asked. Memory is the
 * resident size in MiB: 157286400 bytes show as 150.
 */
export const serviceState = ({ service, world }: Call) => ({
  editions: [...service.editions.values()].map(({ world: { edition, host } }) => ({ edition, host })),
  host: world.host,
  faults: service.faults.pending,
  update: { ...service.updates.offer, number: service.updates.version },
  megabytes: Math.round(process.memoryUsage.rss() / 1024 ** 2),
})

/** Console calls, for developers and tests. Each applies to the edition of the request's host. */
export function controlRoutes(routes: Router): void {
  // An absent filter lets every entry through. With a path given, entries that have no path field
  // are left out.
  routes.open('GET', '/_control/log', ({ service, number, text }) =>
    service.journal
      .read(number('since'))
      .filter(
        entry =>
          (!text('kind') || entry.kind === text('kind')) &&
          (!text('path') || ('path' in entry && entry.path === text('path'))),
      ),
  )

  // Areas may lack consoleState; serviceState above comes in here too, through its own area.
  routes.open('GET', '/_control/state', call =>
    mergeFields(call.service.areas.map(area => area.consoleState?.(call))),
  )

  /** Pushes a socket message to all members, to one role, or to one identity id. */
  routes.open('POST', '/_control/push', ({ world, sockets, text, number, request }) => {
    // Read from the raw fields because the message is an object, not a text or number.
    const { message } = request.fields as { message?: IncomingMessage }
    if (!world.lessons.has(text('lessonId'))) throw badRequest('no such lesson')
    if (typeof message?.op !== 'string') throw badRequest('the message needs an op')
    const role = text('role')
    const identityId = number('identityId')
    // Only the two known roles narrow the audience; another value counts as none. Comparing with
    // undefined keeps an identity id of 0 usable.
    sockets.push(text('lessonId'), message, {
      ...((role === 'addin' || role === 'student') && { role }),
      ...(identityId !== undefined && { identityId }),
    })
  })

  /** A line of text above the students' page. */
  routes.open('POST', '/_control/notification', call => {
    const { id: lessonid } = chosenLesson(call)
    const notifications = [{ content: call.text('content') }]
    call.sockets.push(lessonid, { op: 'notification', lessonid, notifications }, { role: 'student' })
  })

  routes.open('POST', '/_control/cut', ({ sockets, text }) => ({ dropped: sockets.cut(text('lessonId')) }))

  routes.open('POST', '/_control/fail', ({ service, text, number, flag }) => {
    if (!text('path').startsWith('/')) throw badRequest('path?')
    // Optional fields are set only when given, and 0 counts as not given.
    const fault: Fault = { path: text('path'), times: number('times') ?? 1 }
    if (text('host')) fault.host = text('host')
    if (text('agent')) fault.agent = text('agent')
    if (number('every')) fault.every = number('every')
    const [status, code, delayMs] = [number('status'), number('code'), number('delayMs')]
    // One effect per fault, the first in this order: a request with both status 504 and code 50046
    // gets only the status.
    if (status) fault.status = status
    else if (code) fault.code = code
    else if (delayMs) fault.delayMs = delayMs
    else if (flag('drop')) fault.drop = true
    else throw badRequest('one of status, code, delayMs, drop?')
    service.faults.add(fault)
  })

  /** Sets the update on offer, and a fault for its download. */
  routes.open('POST', '/_control/offer-update', ({ service, text, number }) => {
    // Searching the list narrows free text to a known name; an unknown version is refused, while
    // an unknown fault below just means none.
    const version = (['none', 'minor', 'major'] as const).find(name => name === text('version'))
    if (!version) throw badRequest('version: none, minor or major?')
    const fault = (['signature', 'cut', 'old'] as const).find(name => name === text('fault'))
    // Replaces the whole offer, so leaving out fault clears an earlier one.
    service.updates.offer = { version, fault, takes: number('takes') ?? 2000 }
    return { version: service.updates.version }
  })

  routes.open('POST', '/_control/reset', ({ service }) => service.reset())
}
