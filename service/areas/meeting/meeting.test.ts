/*
 * Exercises a lesson's video meeting through HTTP calls and socket messages, as the clients of a
 * teacher and of students would. Three tests begin with `inMeeting`, which leaves one teacher and
 * one student joined with their microphones on. What one caller does is then checked from outside,
 * either in the messages that arrive on another's socket or in what `get-config` and `member-list`
 * return afterwards.
 */
import { expect, it } from 'vitest'
import { inLesson, useService } from '../../test-service'

useService()

const path = (rest: string) => `/api/v3/lesson/meeting/${rest}`

async function inMeeting() {
  const teacher = await inLesson('陈志远', 'addin')
  const student = await inLesson('Priya Nair', 'student')
  await teacher.caller.post(path('interactive'), { provider: 2 })
  // The joins run one after the other because the member list follows the order of joining, and
  // the mute test expects the teacher first.
  for (const { caller } of [teacher, student]) await caller.post(path('join'), { audio: true })
  const members = async () => (await teacher.caller.get<{ items: object[] }>(path('member-list'))).data.items
  return { teacher, student, members }
}

it('runs a meeting only between the start and the end, which are the teacher’s', async () => {
  const teacher = await inLesson('陈志远', 'addin')
  const student = await inLesson('Priya Nair', 'student')
  expect((await student.caller.post(path('interactive'), { provider: 2 })).code).not.toBe(0)
  expect((await student.caller.post(path('join'))).code).not.toBe(0)

  await teacher.caller.post(path('interactive'), { provider: 3 })
  await student.line.next('startinteractive')
  expect((await student.caller.get(path('get-config'))).data).toMatchObject({ provider: 3 })
  // Somebody who arrives after the start has missed `startinteractive`, so the greeting has to
  // carry the state.
  const latecomer = await inLesson('王梓涵', 'student')
  expect(latecomer.line.messages[0]).toMatchObject({ op: 'hello', interactive: true })

  expect((await student.caller.post(path('interactive/cancel'))).code).not.toBe(0)
  await teacher.caller.post(path('interactive/cancel'))
  await student.line.next('endinteractive')
  expect((await student.caller.get(path('get-config'))).data).toBeNull()
})

it('spares the teacher who mutes everybody, and tells the muted member', async () => {
  const { teacher, student, members } = await inMeeting()
  const uid = student.hello.userid
  // The teacher's own id is in the request as well, but the answer names just the student and the
  // teacher's microphone stays on.
  teacher.line.send({ op: 'controldevice', type: 'audio', value: false, uid: [teacher.hello.userid, uid] })
  expect(await teacher.line.next('controldevice')).toMatchObject({ students: [uid] })
  expect(await student.line.next('controldevice')).toMatchObject({ uid, type: 'audio', value: false })
  expect(await members()).toMatchObject([{ audio: true }, { audio: false }])
})

it('lets a student share with the right, and keeps a share when the replaced one ends', async () => {
  const { teacher, student } = await inMeeting()
  const runningShare = async () =>
    (await teacher.caller.get<{ shareInfo?: object }>(path('get-config'))).data.shareInfo
  expect((await student.caller.post(path('share'))).code).not.toBe(0)
  await teacher.caller.post(path('forbidden-share-screen/ops'), { fss_state: 2 })
  expect(await student.line.next('bandevice')).toMatchObject({ type: 'fss', value: 2 })
  await student.caller.post(path('share'))

  teacher.line.send({ op: 'alertothershared' })
  expect(await student.line.next('alertothershared')).toMatchObject({ replace_user: '陈志远' })
  await teacher.caller.post(path('share'))
  // The teacher's share has already replaced the student's, so this cancel finds a share with
  // another identity id and leaves it running.
  await student.caller.post(path('share/cancel'))
  expect(await runningShare()).toMatchObject({ shareName: '陈志远' })

  // Leaving ends the leaver's own share too, without a separate `share/cancel`.
  await teacher.caller.post(path('leave'))
  expect(await student.line.next('endsharescreen')).toMatchObject({ uid: teacher.hello.userid })
  expect(await runningShare()).toBeUndefined()
})

it('keeps a member who has moved to another device when the first one leaves', async () => {
  const { student, members } = await inMeeting()
  const elsewhere = await inLesson('Priya Nair', 'student')
  // The same person joins from a second sign-in. The entry is keyed by identity id, so it is
  // replaced and the count stays at 2; the first sign-in's `leave` then no longer matches its
  // `sid`.
  await elsewhere.caller.post(path('join'))
  await student.caller.post(path('leave'))
  expect(await members()).toHaveLength(2)
  await elsewhere.caller.post(path('leave'))
  expect(await members()).toHaveLength(1)
})
