/*
 * Tests lessons run from a director's scheme: who its guests are, what starting and ending such a
 * lesson does to the classroom, and where a start is refused. Each test builds its own scheme
 * through linkedScheme, which goes through the public routes in the order a client would:
 * template, scheme, then classroom. Guests are checked through the members route, so the tests see
 * what a director would see.
 */
import type { StartedLesson } from '@/shared/endpoints/director-lessons'
import type { CourseEntry } from '@/shared/records/course'
import type { DirectorMember } from '@/shared/records/director'
import { expect, it } from 'vitest'
import { checkIn, inLesson, signedIn, useService } from '../../test-service'

useService()

const caster = '/api/v3/live/caster'

/** A new scheme of 陈志远, linked to the classroom in which the seeded lesson runs. */
async function linkedScheme() {
  // Joining the seeded lesson gives both the ids of its classroom and a socket on which its end
  // can be observed later.
  const { caller, line } = await inLesson('陈志远', 'addin')
  const { classroomId, courseId } = (
    await caller.get<{ classroomId: number; courseId: number }>('/api/v3/lesson/basic-info')
  ).data
  const [template] = (await caller.get<{ templateId: number }[]>(`${caster}/templates`)).data
  // The first template is posted back unchanged as the new scheme.
  const { liveCasterId } = (await caller.post<{ liveCasterId: number }>(`${caster}/create`, template)).data
  await caller.post(`${caster}/bind-classroom`, { liveCasterId, classroomId, courseId })
  // Fetched anew at each call, so guests and idOf reflect the latest change.
  const members = async () =>
    (
      await caller.get<DirectorMember[]>(
        `${caster}/members?liveCasterId=${liveCasterId}&classroomId=${classroomId}`,
      )
    ).data
  // Flag 2 marks a guest. The names come in the order of the classroom's members, not in the order
  // in which guests were added.
  const guests = async () => (await members()).filter(({ flag }) => flag === 2).map(({ name }) => name)
  const idOf = async (wanted: string) => (await members()).find(({ name }) => name === wanted)!.identityId
  return { caller, line, liveCasterId, classroomId, guests, idOf }
}

it('keeps guests, whether chosen or invited, and their cards', async () => {
  const { caller, liveCasterId, classroomId, guests, idOf } = await linkedScheme()
  const identity = await idOf('王梓涵')
  // Identity 1 is nobody in the classroom. The valid id beside it must not be added either, which
  // the empty list below confirms.
  expect(
    await caller.post(`${caster}/add-guest`, { liveCasterId, identityIds: [identity, 1] }),
  ).toMatchObject({ code: 50027 })
  expect(await guests()).toEqual([])
  await caller.post(`${caster}/add-guest`, { liveCasterId, identityIds: [identity] })

  const { qrImage } = (
    await caller.post<{ qrImage: string }>(`${caster}/invite-code`, { liveCasterId, classroomId })
  ).data
  // The invite code is only given as the name of the QR picture, so it is cut out of that URL.
  // Accepting it also puts the person into the classroom, and without that the members route could
  // not list them.
  await (
    await signedIn('Emma Clarke')
  ).post('/phone/calls/join-class', { code: /(\w+)\.png/.exec(qrImage)![1] })
  expect(await guests()).toEqual(['王梓涵', 'Emma Clarke'])
  await caller.post(`${caster}/remove-guest`, { liveCasterId, identityIds: [identity] })
  expect(await guests()).toEqual(['Emma Clarke'])

  const zh = { identity, language: 'zh', name: '小王' }
  // The English card has no identity and takes it from the Chinese one in the same list.
  await caller.post(`${caster}/business-card`, {
    liveCasterId,
    list: [{ ...zh, name: '王' }, { language: 'en' }],
  })
  const en = { language: 'en', university: 'Lakeside' }
  await caller.post(`${caster}/business-card`, { liveCasterId, list: [zh, en] })
  const { data } = await caller.get(
    `${caster}/business-card?liveCasterId=${liveCasterId}&identityId=${identity}`,
  )
  // The second post replaces each language's card instead of adding to it, so two remain of the
  // four sent. The English one comes back with the identity filled in.
  expect(data).toEqual([zh, { ...en, identity }])
})

it('replaces the classroom’s lesson by one with a meeting, and ends both', async () => {
  const { caller, line, liveCasterId, classroomId, idOf } = await linkedScheme()
  await caller.post(`${caster}/add-guest`, { liveCasterId, identityIds: [await idOf('王梓涵')] })
  const start = { liveCasterId, classroomId, title: '圆桌', mode: 0 }
  const { lessonId, lessonToken, identityId } = (await caller.post<StartedLesson>(`${caster}/start`, start))
    .data
  // This socket belongs to the seeded lesson, so the message shows that the start ended it.
  await line.next('lessonfinished')

  // The token from the start admits the director's station under the student role.
  const station = await caller.join({
    lessonid: lessonId,
    userid: Number(identityId),
    auth: lessonToken,
    role: 'student',
  })
  expect(await station.next('hello')).toMatchObject({ interactive: true })
  const student = await signedIn('王梓涵')
  // The person was made a guest of the scheme before the start, and the check-in to the new lesson
  // reports it.
  expect((await checkIn(student, { lessonId })).data).toMatchObject({ isGuest: true })
  expect((await student.get('/api/v3/lesson/basic-info')).data).toMatchObject({
    title: '圆桌',
    hasLiveCaster: true,
  })

  await caller.post(`${caster}/end`, { liveCasterId })
  await station.next('endinteractive')
  await station.next('lessonfinished')
})

it('starts only where the caller teaches', async () => {
  const { caller, liveCasterId } = await linkedScheme()
  // The rooms come from another teacher's list, so that there are some in which the caller does
  // not teach.
  const { courses } = (
    await (await signedIn('Emma Clarke')).get<{ courses: CourseEntry[] }>('/api/v3/classroom/drop-down')
  ).data
  const rooms = courses.flatMap(({ classrooms }) => classrooms)
  const startIn = (name: string) => {
    const classroomId = rooms.find(({ classroomName }) => classroomName === name)?.classroomId
    return caller.post(`${caster}/start`, { liveCasterId, classroomId, title: '', mode: 1 })
  }
  // An unknown name leaves classroomId undefined. The second room is refused with the code that
  // add-guest gives for a non-member, and the third with a status of 401.
  expect(await startIn('none')).toMatchObject({ code: 50016 })
  expect(await startIn('Tutorial')).toMatchObject({ code: 50027 })
  expect(await startIn('Reading circle')).toMatchObject({ status: 401 })
})
