/*
 * Lets a director manage the guests of a scheme and their business cards. Nearly every route
 * begins with linked, which finds the call's scheme, its classroom and the cast that both share;
 * the handlers then read or change that cast in place. Wherever people are added or described, all
 * ids are checked against the classroom before the first write, so a refused request changes
 * nothing.
 */
import type { BusinessCard } from '@/shared/records/director'
import { refusal, ServiceError } from '../../core/errors'
import type { Router, SignedInCall } from '../../core/router'
import { findProgram } from '../director-schemes/schemes'
import { castOf, checkMember, invite, membersOf } from './guests'

/** The call's scheme with its linked classroom. */
function linked(call: SignedInCall) {
  const { liveCasterId, classroomId, title } = findProgram(call)
  const classroom = call.world.classrooms.get(classroomId)
  // A scheme that was never bound to a classroom ends here, so the handlers can count on having
  // one.
  if (!classroom) throw new ServiceError(refusal.unknownClassroom, '导播方案未关联班级')
  return { liveCasterId, title, classroom, cast: castOf(call.world, liveCasterId, classroomId) }
}

/**
 * A missing or malformed list counts as empty, and the request then succeeds without doing
 * anything.
 */
const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : [])

/** A scheme's guests and their business cards. */
export function guestRoutes(routes: Router): void {
  routes.signedIn('GET', '/api/v3/live/caster/members', call => {
    const { classroom, cast } = linked(call)
    return membersOf(call.world, classroom, cast, call.person)
  })

  routes.signedIn('POST', '/api/v3/live/caster/add-guest', call => {
    const { classroom, cast } = linked(call)
    const ids = listOf(call.request.fields.identityIds).map(Number)
    // Two loops, because with a single one the ids before a bad one would already have been added.
    for (const id of ids) checkMember(call.world, classroom, id)
    for (const id of ids) cast.guests.add(id)
  })

  routes.signedIn('POST', '/api/v3/live/caster/remove-guest', call => {
    const { cast } = linked(call)
    // The set holds numbers, so an id sent as a string has to be converted to match. There is no
    // member check, and an id that is not a guest is ignored.
    for (const id of listOf(call.request.fields.identityIds)) cast.guests.delete(Number(id))
  })

  routes.signedIn('POST', '/api/v3/live/caster/invite-code', call => {
    const { liveCasterId, title, classroom } = linked(call)
    const { code, expiresAt } = invite(call.world, { liveCasterId, classroomId: classroom.id, title })
    return {
      qrImage: `https://${call.world.host}/qr/lesson/${code}.png`,
      expireTime: Math.floor(expiresAt / 1000),
    }
  })

  routes.signedIn(
    'GET',
    '/api/v3/live/caster/business-card',
    call => linked(call).cast.cards.get(call.number('identityId') ?? 0) ?? [],
  )

  // An English record without a name comes without `identity`. It belongs to the person of the Chinese one.
  routes.signedIn('POST', '/api/v3/live/caster/business-card', call => {
    const { classroom, cast } = linked(call)
    const sent = listOf(call.request.fields.list).filter(Boolean) as BusinessCard[]
    // The first identity in the list serves for the records that lack one. If none has any, the id
    // becomes NaN, which matches no member, and the request is refused.
    const owner = sent.find(({ identity }) => identity)?.identity
    const records = sent.map(record => ({ ...record, identity: record.identity || owner }))
    for (const { identity } of records) checkMember(call.world, classroom, Number(identity))
    for (const record of records) {
      const id = Number(record.identity)
      // Keeps the cards in other languages and drops the one that this record replaces. Posting zh
      // over [zh, en] gives [en, zh].
      const others = cast.cards.get(id)?.filter(({ language }) => language !== record.language) ?? []
      cast.cards.set(id, [...others, record])
    }
  })
}
