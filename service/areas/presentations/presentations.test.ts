/*
 * Checks presentations through a running service: editing slides, hiding solutions, following the
 * show, remote commands and doubt counts. Each test starts with its own class of three slides, of
 * which the second holds a problem. Socket tests send on one line and then use `received`, which
 * waits for a round trip before it looks at what has arrived.
 */
import { expect, it } from 'vitest'
import type { Presentation } from '@/shared/records/presentation'
import type { LessonLine } from '../../caller'
import { inLesson, useService } from '../../test-service'

useService()

const path = '/api/v3/lesson/presentation'

async function classWithSlides() {
  const teacher = await inLesson('陈志远', 'addin')
  const student = await inLesson('王梓涵', 'student')
  const slides = [{ cover: 'a' }, { cover: '', problem: { answer: ['B'], isPublished: true } }, { cover: '' }]
  const body = { title: '动量', width: 960, height: 540, version: '5.0', slides }
  const { data } = await teacher.caller.post<{ id: string; slides: string[] }>(`${path}/new`, body)
  const fetchAs = async ({ caller }: typeof teacher) =>
    (await caller.get<Presentation>(`${path}/fetch?presentation_id=${data.id}`)).data.slides
  // The service answers with `id:position` texts, of which only the id is kept.
  return { teacher, student, body, fetchAs, id: data.id, ids: data.slides.map(text => text.split(':')[0]!) }
}

/** The messages of an op that have arrived by the time that the line's own round trip is over. */
async function received(line: LessonLine, op: string) {
  // The random `msgid` marks the reply to this very request. Messages of a line are taken to
  // arrive in order, so once the reply is there, earlier ones are too. That makes it possible to
  // assert that nothing came.
  const msgid = Math.random()
  line.send({ op: 'fetchtimeline', msgid })
  await expect.poll(() => line.messages.some(message => message.msgid === msgid)).toBe(true)
  return line.messages.filter(message => message.op === op)
}

it('keeps a presentation through updates and changes, each applied wholly or not at all', async () => {
  const { teacher, fetchAs, id: presentationId, ids } = await classWithSlides()
  const change = (...operations: object[]) =>
    teacher.caller.post<{ data: string[] }[]>(`${path}/change`, { presentationId, operations })

  await teacher.caller.post(`${path}/update-slides`, { presentationId, slides: [{ id: ids[2], cover: 'c' }] })
  const { data } = await change(
    { op: 'delete', data: [ids[0]] },
    { op: 'add', prevId: 0, data: [{ cover: 'new' }] },
  )
  // Each operation has its own entry in the reply, so the ids of the added slides are in the
  // second one.
  const added = data[1]!.data[0]
  await change({ op: 'sequence', data: [ids[2], added, ids[1]] })
  // After the deletion two slides are left, but the sequence names only one and is refused. The
  // deletion must then be undone as well, which is why `added` is still expected below.
  expect((await change({ op: 'delete', data: [added] }, { op: 'sequence', data: [ids[1]] })).code).not.toBe(0)

  expect(await fetchAs(teacher)).toMatchObject([
    { id: ids[2], index: 1, cover: 'https://files.lumora.example/c' },
    { id: added, index: 2, cover: 'https://files.lumora.example/new' },
    { id: ids[1], index: 3, cover: '', problem: { problemId: ids[1], answer: ['B'] } },
  ])
})

it('lets students read slides without the right answers, and change nothing', async () => {
  const { student, fetchAs, body, id, ids } = await classWithSlides()
  // The comparison is exact, so it also shows that `isPublished` was not stored with the problem.
  expect((await fetchAs(student))[1]!.problem).toEqual({ problemId: ids[1], answer: [] })
  expect((await student.caller.post(`${path}/new`, body)).code).toBe(50005)
  // Someone who entered with another invite code must not reach this lesson's presentation.
  const outsider = await inLesson('李沐阳', 'student', { inviteCode: 'GS8E6' })
  expect((await outsider.caller.get(`${path}/fetch?presentation_id=${id}`)).code).not.toBe(0)
})

it('sends teachers every slide, and students those on which the teacher stays', async () => {
  const { teacher, student, id: presentation, ids } = await classWithSlides()
  // This person joins as 'student' but is expected to get the `im` slides, because the server goes
  // by the role in the lesson.
  const remote = await inLesson('赵敏', 'student')
  const turn = (to: number, im: boolean) =>
    teacher.line.send({ op: 'slidenav', presentation, to, slideid: ids[to - 1], step: -1, total: 0, im })
  teacher.line.send({ op: 'showpresentation', presentation, title: '动量', slideindex: 1, slideid: ids[0] })
  turn(2, true)
  turn(3, true)
  turn(3, false)
  // Waits until the service has handled the teacher's messages, before the other lines are
  // examined.
  await received(teacher.line, 'slidenav')

  const slide = { type: 'slide', si: 3, sid: ids[2], pres: presentation }
  // Of the three turns, only the last one, without `im`, reaches the student.
  expect(await received(student.line, 'slidenav')).toMatchObject([{ slide }])
  expect(await received(remote.line, 'slidenav')).toMatchObject([{ slide: { si: 2 } }, { slide }, { slide }])
  const late = await inLesson('李沐阳', 'student')
  // A newcomer gets the settled slide, and the timeline holds one slide entry: passing turns are
  // not recorded.
  expect(late.welcome).toMatchObject({
    presentation,
    slideindex: 3,
    timeline: [{ code: 'LESSON_START' }, { code: 'SHOW_PRESENTATION' }, slide],
  })
})

it("passes a teacher's commands to the presenter, its own included, and not a student's", async () => {
  const { teacher, student } = await classWithSlides()
  student.line.send({ op: 'navtoslide', to: 2 })
  // The student's command has to be dealt with first. If it were passed on, the teacher's line
  // would show `to: 2` ahead of `to: 3`.
  await received(student.line, 'navtoslide')
  teacher.line.send({ op: 'navtoslide', to: 3 })
  expect(await received(teacher.line, 'navtoslide')).toMatchObject([{ to: 3 }])
  expect(await received(student.line, 'navtoslide')).toEqual([])
})

it('counts each student once who finds a slide unclear', async () => {
  const { teacher, student, id, ids } = await classWithSlides()
  const mark = (index: number, type: number, action = 0) =>
    student.caller.post('/api/v3/lesson/tag', { type, action, objType: 0, objId: ids[index] })
  // Slide 0 is marked as a favourite, which is not a doubt. Slide 1 is marked twice at once and
  // must count once.
  await Promise.all([mark(0, 1), mark(1, 0), mark(1, 0), mark(2, 0)])
  // Action 1 takes the mark on slide 2 back, so its count returns to 0.
  await mark(2, 0, 1)
  const counts = await teacher.caller.get(`/api/v3/lesson/tag/lesson/teacher?presentation_id=${id}`)
  expect(counts.data).toEqual({ doubtCountList: [0, 1, 0] })
})
