/*
 * Checks the lesson rules against a running, seeded service. Most cases sign in as a seeded
 * person, call the HTTP API and compare the reply's code; one reads the world directly and checks
 * the home page lists for everybody in it. The expectations depend on the seeded classrooms,
 * members and invite codes, so a change to the seed can break them.
 */
import { describe, expect, it } from 'vitest'
import type { Caller } from '../../caller'
import { checkIn, onLesson, pellow, running, signedIn, useService, whoAmI } from '../../test-service'
import type { Person } from '../people/people'
import { lessonsNow } from './lessons'

useService()

describe('who calls, and in which lesson', () => {
  it('keeps teachers, lessons and editions apart', async () => {
    const [chen, emma, pellowChen] = await Promise.all([
      signedIn('陈志远'),
      signedIn('Emma Clarke'),
      signedIn('陈志远', pellow),
    ])
    // Picks the first listed lesson that the caller opened, so the seed must leave each of these
    // teachers a running lesson of their own.
    const mine = async (caller: Caller) => (await onLesson(caller)).find(one => one.openTeacher)!
    const lessons = await Promise.all([chen, emma, pellowChen].map(mine))
    // Each check-in gives its caller a bearer that names the lesson, and the end call below
    // depends on it because it sends no lesson id.
    const entered = await Promise.all(
      [chen, emma, pellowChen].map((caller, n) =>
        checkIn(caller, { lessonId: lessons[n]!.lessonId, source: 10 }),
      ),
    )
    expect(entered.map(({ code }) => code)).toEqual([0, 0, 0])

    expect(await chen.post('/api/v3/lesson/end')).toMatchObject({ code: 0 })
    const left = await Promise.all([chen, emma, pellowChen].map(onLesson))
    expect(left.map((list, n) => list.some(one => one.lessonId === lessons[n]!.lessonId))).toEqual([
      false,
      true,
      true,
    ])
    // The id belongs to Emma's lesson in another edition, so it must be unknown in this caller's
    // world.
    const stranger = await checkIn(pellowChen, { lessonId: lessons[1]!.lessonId, source: 0 })
    expect(stranger.code).toBe(50003)
  })

  it('takes a stale bearer beside a valid cookie, but not for a lesson', async () => {
    const lin = await signedIn('林晓燕')
    lin.bearer = 'from-yesterday'
    expect(await whoAmI(lin)).toBe('林晓燕')
    // Signing in by cookie is enough to be recognised, but only a bearer from a check-in or a new
    // lesson says which lesson to end.
    expect(await lin.post('/api/v3/lesson/end')).toMatchObject({ code: 50003 })
  })

  it("doesn't let a student end the lesson", async () => {
    const zhao = await signedIn('赵敏')
    const attended = (await onLesson(zhao)).find(({ role }) => role === 5)!
    // Without this check-in the call would fail for want of a lesson, and the role check would not
    // be reached.
    await checkIn(zhao, { lessonId: attended.lessonId, source: 42 })
    expect(await zhao.post('/api/v3/lesson/end')).toMatchObject({ code: 50005 })
  })
})

it('lists only her own lesson for the first account, and no classroom twice for anybody', () => {
  const world = running.service.worldOf(0)!
  const cards = (person: Person) => [
    ...lessonsNow(world, person, 'current'),
    ...lessonsNow(world, person, 'older'),
  ]
  const people = [...world.people.values()]
  // Matching against an array also compares its length, so a second card for this account fails
  // the test.
  expect(cards(people[0]!)).toMatchObject([{ openTeacher: true, version: 5, clone: false }])
  for (const person of people) {
    const names = cards(person).map(card => `${card.courseName} ${card.classroomName}`)
    // A set drops repeats, so a course and classroom pair that occurs twice makes the two arrays
    // differ in length.
    expect(names).toEqual([...new Set(names)])
  }
})

describe('joining by code', () => {
  const cases = [
    { name: 'a running lesson', code: 'WL7A2', expected: 0 },
    { name: 'the same in small letters', code: 'wl7a2', expected: 0 },
    { name: "the classroom's own code", code: 'DXWL01', expected: 0 },
    { name: 'nothing at all', code: 'ZZZZZ', expected: 50023 },
    { name: 'a class that takes nobody', code: 'EWM66', expected: 50017 },
    { name: 'a full class', code: 'EWT55', expected: 50021 },
    { name: 'a class for people of the school', code: 'EWS88', expected: 50019 },
    { name: 'a lesson that is over', code: 'GS1D5', expected: 50004 },
    { name: 'a lesson that is over, as a member', person: '林晓燕', code: 'GS1D5', expected: 10042 },
  ]
  for (const { name, person = '许文静', code, expected } of cases) {
    it(`answers ${expected} to ${name}`, async () => {
      const caller = await signedIn(person)
      // Asking to join lets a stranger get past the membership check, so that the limits of the
      // classroom itself decide the answer.
      const reply = await checkIn(caller, { inviteCode: code, source: 43, joinIfNotIn: true })
      expect(reply.code).toBe(expected)
    })
  }

  it('says of a lesson of an older client what it is', async () => {
    const zhao = await signedIn('赵敏')
    const reply = await checkIn(zhao, { inviteCode: 'WLX44', source: 43, joinIfNotIn: true })
    expect(reply.data).toMatchObject({ addin_v: 4.3, is_teacher: true })
  })
})

describe('opening a lesson', () => {
  const cases = [
    { name: 'in an own class', person: '陈志远', room: 'DXWL01', expected: 0 },
    { name: 'in a class that is gone', person: '陈志远', room: undefined, expected: 50016 },
    { name: 'in a class that the teacher has left', person: '周启航', room: 'DXWL01', expected: 50027 },
    { name: 'as a student', person: '王梓涵', room: 'DXWL01', expected: 50005 },
    { name: 'with a bad word', person: '陈志远', room: 'DXWL01', title: '代考速成', expected: 50094 },
    { name: 'in a large class, once too often', person: '林晓燕', room: 'XXGK01', expected: 50091 },
  ]
  for (const { name, person, room, title = '新课', expected } of cases) {
    it(`answers ${expected} to a lesson ${name}`, async () => {
      const { classrooms } = running.service.worldOf(0)!
      // For the case without a room nothing matches and the id falls back to 1, which must belong
      // to no classroom for 50016 to come back.
      const classroomId = [...classrooms.values()].find(({ inviteCode }) => inviteCode === room)?.id ?? 1
      const reply = await (await signedIn(person)).post('/api/v3/lesson/add', { classroomId, title })
      expect(reply.code).toBe(expected)
    })
  }
})
