/*
 * Checks the class lists, the random pick and the remote control of devices, with a teacher and a
 * student connected to the same lesson. The lists are compared with one another rather than with
 * fixed numbers, so the tests do not depend on the size of the class. For the pick and the
 * devices, the messages on both sockets show who learns what, and when.
 */
import { expect, it } from 'vitest'
import type { Caller } from '../../caller'
import { inLesson, useService } from '../../test-service'

useService()

interface Listed {
  id?: number
  identityId?: number
  name: string
}
/**
 * The endpoints put their entries under `items` or `list`, and this accepts either.
 */
async function listed(caller: Caller, path: string): Promise<Listed[]> {
  const { data } = await caller.get<{ items?: Listed[]; list?: Listed[] }>(`/api/v3/lesson/${path}`)
  return data.items ?? data.list!
}

it('divides the class into checked in and not, and searches both as plain text', async () => {
  const { caller } = await inLesson('陈志远', 'addin')
  const student = await inLesson('Priya Nair', 'student')
  const present = await listed(caller, 'checkin-list?page_size=1000')
  const absent = await listed(caller, 'uncheckin-list')
  const all = await listed(caller, 'query-student-list')

  // The list is in order of arrival, so the student who has just signed in is last. The large page
  // size keeps the default of 20 from cutting the list off.
  expect(present.at(-1)?.name).toBe('Priya Nair')
  // The two lists together must give the whole class with nobody missing or doubled. Both sides
  // hold identity ids, which the absent list calls `id`.
  expect([...present.map(one => one.identityId), ...absent.map(one => one.id)].sort()).toEqual(
    all.map(one => one.identityId).sort(),
  )
  expect(await listed(caller, 'search-member?query=priya')).toMatchObject([{ participate: true }])
  expect(await listed(caller, `search-member?query=${absent[0]!.name}`)).toMatchObject([
    { participate: false },
  ])
  // The query decodes to `c++(`, which is no valid regular expression, so an empty result shows
  // that it is matched as plain text.
  expect(await listed(caller, 'search-member?query=c%2B%2B(')).toEqual([])
  expect((await student.caller.get('/api/v3/lesson/query-student-list')).code).not.toBe(0)
})

it('picks a checked-in student once, and tells the phones when the class screen has shown it', async () => {
  const { caller, line, lessonid } = await inLesson('陈志远', 'addin')
  const student = await inLesson('Priya Nair', 'student')
  const picks = () => line.messages.filter(({ op }) => op === 'callpause')

  for (let n = 0; n < 5; n++) line.send({ op: 'callpause', lessonid })
  await expect.poll(picks).toHaveLength(5)
  const { uid, dt, name } = picks()[0]!
  // None of the five requests has been confirmed, so they all get the one pending pick.
  expect(new Set(picks().map(pick => pick['uid']))).toEqual(new Set([uid]))
  expect((await listed(caller, 'checkin-list?page_size=1000')).map(one => one.identityId)).toContain(uid)
  expect(student.line.messages.map(({ op }) => op)).toEqual(['hello'])

  // A class screen whose check-in list arrives late announces its start again.
  line.send({ op: 'callstarted', lessonid })
  // The pick is still valid after the repeated start, because a restart discards it at the next
  // `callpause` and not at once.
  line.send({ op: 'callpaused', lessonid, uid, dt })
  expect(await student.line.next('callpaused')).toMatchObject({ uid, name, event: { code: 'RANDOM_PICK' } })
})

it('lets a teacher mute others, and nobody switch on a device of somebody else', async () => {
  const teacher = await inLesson('陈志远', 'addin')
  const student = await inLesson('Priya Nair', 'student')
  await teacher.caller.post('/api/v3/lesson/meeting/interactive', { provider: 2 })
  for (const { caller } of [teacher, student])
    await caller.post('/api/v3/lesson/meeting/join', { audio: true })
  const uid = student.hello.userid

  student.line.send({ op: 'controldevice', type: 'audio', value: false, uid: [teacher.hello.userid] })
  expect(await student.line.next('controldevice')).toMatchObject({ students: [] })
  // Switching on is expected to have no effect. Were it obeyed, the first `changedevice` would be
  // about video, and the list below would show the camera on.
  teacher.line.send({ op: 'controldevice', type: 'video', value: true, uid: [uid] })
  teacher.line.send({ op: 'controldevice', type: 'audio', value: false, uid: [uid] })
  expect(await student.line.next('changedevice')).toMatchObject({ uid, type: 'audio', value: false })
  expect((await listed(teacher.caller, 'checkin-list?page_size=1000&meeting=true')).at(-1)).toMatchObject({
    joined: true,
    audio: false,
    video: false,
  })
})
