/*
 * Keeps the guests, business cards and invitations of directors' schemes for each world. A cast
 * belongs to a scheme and a classroom together, so the same scheme has separate guests in another
 * classroom. Guests get in either directly, after checkMember, or by a code from invite that
 * acceptInvitation redeems. Classroom members are keyed by person id but casts by identity id, so
 * the functions go through world.people to match them.
 */
import { MemberFlag } from '@/shared/director-constants'
import type { BusinessCard, DirectorMember } from '@/shared/records/director'
import { refusal, ServiceError } from '../../core/errors'
import { perWorld } from '../../core/state'
import { readableCode, type World } from '../../core/world'
import type { Classroom } from '../classrooms/classrooms'
import { joinClassroom, type Lesson } from '../lessons/lessons'
import type { Person } from '../people/people'

/** Who takes part in a scheme's lessons in one classroom. */
interface Cast {
  /** Identity ids. */
  guests: Set<number>
  /** By identity id, one record for each language. */
  cards: Map<number, BusinessCard[]>
}

interface Invitation {
  liveCasterId: number
  classroomId: number
  title: string
  expiresAt: number
}

const castsOf = perWorld(() => new Map<string, Cast>())
const invitationsOf = perWorld(() => new Map<string, Invitation>())

const invitationLifetime = 30 * 24 * 3600 * 1000

/**
 * Creates the cast on first use and returns the stored object itself, so what callers add to it is
 * kept. The slash in the key keeps scheme 1 in classroom 23 apart from scheme 12 in classroom 3.
 */
export function castOf(world: World, liveCasterId: number, classroomId: number): Cast {
  const key = `${liveCasterId}/${classroomId}`
  const casts = castsOf(world)
  if (!casts.has(key)) casts.set(key, { guests: new Set(), cards: new Map() })
  return casts.get(key)!
}

/**
 * A lesson started without a scheme has no guests, and the first test keeps a cast from being
 * created for it.
 */
export const isGuestOf = (world: World, { liveCasterId, classroomId }: Lesson, person: Person): boolean =>
  liveCasterId !== undefined && castOf(world, liveCasterId, classroomId).guests.has(person.identityId)

/** Everybody in the classroom, as `caller` sees them. */
export function membersOf(world: World, classroom: Classroom, cast: Cast, caller: Person): DirectorMember[] {
  return [...classroom.members].map(([id, role]) => {
    const { identityId, name, avatar, schoolNumber } = world.people.get(id)!
    const others = cast.guests.has(identityId) ? MemberFlag.GUEST : MemberFlag.NONE
    // Being the caller outranks being a guest, so guests who ask see themselves flagged as SELF.
    return { identityId, name, avatar, schoolNumber, role, flag: id === caller.id ? MemberFlag.SELF : others }
  })
}

export function checkMember(world: World, classroom: Classroom, identityId: number): void {
  const found = [...classroom.members.keys()].some(id => world.people.get(id)?.identityId === identityId)
  if (!found) throw new ServiceError(refusal.notAMember, '该用户不在班级中')
}

export function invite(world: World, to: Omit<Invitation, 'expiresAt'>): { code: string; expiresAt: number } {
  const code = readableCode(8)
  const expiresAt = Date.now() + invitationLifetime
  invitationsOf(world).set(code, { ...to, expiresAt })
  return { code, expiresAt }
}

/** Makes the person a member of the classroom and a guest. Returns undefined if the code is no invitation. */
export function acceptInvitation(world: World, person: Person, code: string) {
  const invitation = invitationsOf(world).get(code)
  // An expired code gives the same answer as an unknown one. Accepting does not use an invitation
  // up, so one code admits any number of people for its 30 days.
  if (!invitation || invitation.expiresAt < Date.now()) return undefined
  const classroom = world.classrooms.get(invitation.classroomId)!
  // Someone already in the classroom is not joined again and keeps the role they have there.
  // Accepting twice adds nothing, as guests are a set.
  if (!classroom.members.has(person.id)) joinClassroom(world, classroom, person)
  castOf(world, invitation.liveCasterId, classroom.id).guests.add(person.identityId)
  return { classroom: classroom.name, title: invitation.title }
}
