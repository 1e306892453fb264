/*
 * Tests the sending, answering and grading of problems through the service's own routes and socket
 * lines. Each test starts from one helper that opens a lesson, lets three students join and sends
 * a single problem. The helper hands back small functions that post or read, by default as the
 * teacher. One test replaces the clock's date, so real time is restored after each test.
 */
import { afterEach, expect, it, vi } from 'vitest'
import type { ClassroomGroup } from '@/shared/endpoints/problems'
import type { SlideProblem } from '@/shared/records/problem'
import type { Caller } from '../../caller'
import { inLesson, useService } from '../../test-service'

useService()
afterEach(() => vi.useRealTimers())

const options = [...'ABC'].map(key => ({ key, value: key }))
const blanks = [
  { num: 1, answers: ['H2O', 'water'] },
  { num: 2, answers: ['Fe'], caseSensitive: true },
]

/** A lesson whose one problem was sent, with three students. */
async function sent(problem: SlideProblem, limit = 60, inviteCode = 'WL7A2') {
  // Teacher and students join by the same invite code, which puts them in one lesson.
  const teacher = await inLesson('陈志远', 'addin', { inviteCode })
  const students: Caller[] = []
  for (const name of ['刘子墨', '胡诗涵', '董承志'])
    students.push((await inLesson(name, 'student', { inviteCode })).caller)
  const { data } = await teacher.caller.post<{ slides: string[] }>('/api/v3/lesson/presentation/new', {
    width: 960,
    height: 540,
    slides: [{ cover: '', problem }],
  })
  // Only the part before the first colon of the returned slide entry is the problem id.
  const problemId = data.slides[0]!.split(':')[0]!
  const call = (name: string, fields = {}, caller = teacher.caller) =>
    caller.post(`/api/v3/lesson/problem/${name}`, { problemId, ...fields })
  const read = (name: string, caller = teacher.caller) =>
    caller.get(`/api/v3/lesson/problem/${name}?problem_id=${problemId}`)
  const answer = async (student: number, result: unknown) =>
    (await call('answer', { result }, students[student])).code
  // Checked here because without a successful unlock every later answer would fail as not sent.
  expect(await call('unlock', { limit })).toMatchObject({ code: 0 })
  return { ...teacher, students, problemId, call, read, answer }
}

it('takes one fitting answer per student, and computes the results from them', async () => {
  const { answer, read, students } = await sent({ problemType: 2, options, answer: ['C', 'A'] })
  // A refused result stores nothing, so the same student can still answer on the next line.
  expect(await answer(0, ['Z'])).toBe(400)
  expect(await answer(0, ['C', 'A'])).toBe(0)
  expect(await answer(0, ['B'])).toBe(50028)
  expect(await answer(1, ['A'])).toBe(0)

  // A was chosen by both students and C by one. Only the full set A and C is correct, so the
  // answer A alone adds to the bar but not to `correctCount`.
  expect((await read('histogram')).data).toMatchObject({
    finishedCount: 2,
    correctCount: 1,
    graph: [{ count: 2 }, { count: 0 }, { count: 1 }],
  })
  // The first student posted C before A, yet the group is called AC: labels are put in order
  // before they are compared.
  expect((await read('choice-detail')).data).toMatchObject({
    display: 'AC',
    distribution: [
      { option: 'AC', status: 'correct', students: [{ name: '刘子墨' }] },
      { option: 'A', status: 'incorrect' },
    ],
    unfinished: expect.arrayContaining([expect.objectContaining({ name: '董承志' })]),
  })
  expect(await read('choice-detail', students[0])).toMatchObject({ code: 50005 })
})

it('keeps an auditor’s answer out of the results', async () => {
  const { answer, call, read } = await sent({ problemType: 1, options, answer: ['A'] }, 60, 'WL3C4')
  const auditor = (await inLesson('李沐阳', 'student', { inviteCode: 'WL3C4' })).caller
  await answer(0, ['B'])
  expect((await call('answer', { result: ['A'] }, auditor)).code).toBe(0)
  // The auditor's answer is kept apart from the students', but the rule of one answer per person
  // covers both collections.
  expect((await call('answer', { result: ['A'] }, auditor)).code).toBe(50028)

  expect(await read('fetch-answer', auditor)).toMatchObject({ data: { result: ['A'] } })
  expect((await read('histogram')).data).toMatchObject({
    finishedCount: 1,
    correctCount: 0,
    graph: [{ count: 0 }, { count: 1 }, { count: 0 }],
  })
  // The auditor is missing from `unfinished` as well, since that list is drawn only from people
  // with the student role.
  expect((await read('choice-detail')).data).toMatchObject({
    distribution: [{ option: 'B' }],
    unfinished: expect.not.arrayContaining([expect.objectContaining({ name: '李沐阳' })]),
  })
})

// In fixed order, the first blank accepts 'h2o' and 'water', and the second only 'Fe', as it is
// case-sensitive: counts 2 and 1, one student fully right. In free order, the second student's
// swapped answers count too, giving 3 and 2, and only 'fe' is left over.
it.for([
  { orderInsensitive: false, counts: [2, 1], correct: 1, others: { 0: ['Fe'], 1: ['water', 'fe'] } },
  { orderInsensitive: true, counts: [3, 2], correct: 2, others: { 0: ['fe'] } },
])(
  'grades blanks, orderInsensitive $orderInsensitive',
  async ({ orderInsensitive, counts, correct, others }) => {
    const { answer, read } = await sent({ problemType: 4, blanks, orderInsensitive })
    await answer(0, ['h2o', 'Fe'])
    await answer(1, ['Fe', 'water'])
    await answer(2, ['water', 'fe'])
    const { data } = await read('histogram')
    expect(data).toMatchObject({ graph: counts.map(count => ({ count })), correctCount: correct })
    // The leftover labels all have count 1, so they stay in the order in which they were first
    // given.
    expect(data.answerDistribution).toEqual(
      Object.fromEntries(
        Object.entries(others).map(([n, labels]) => [
          n,
          (labels as string[]).map(label => ({ label, count: 1 })),
        ]),
      ),
    )
  },
)

it('takes no answer after the time is up, the collection or the lesson, unless it was given before', async () => {
  const { answer, call, caller, line, lessonid, problemId, students } = await sent(
    { problemType: 1, options, answer: ['A'] },
    30,
  )
  // Only `Date` is replaced, so real timers go on running. At exactly 30 seconds the problem is
  // already closed, because an answer must come before the end.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 30_000 })
  expect(await answer(0, ['A'])).toBe(50026)
  // Nothing is left of the 30 seconds, so the new limit is 0 + 45.
  await call('delay', { limit: 45 })
  expect(await line.next('extendtime')).toMatchObject({ problem: { prob: problemId, limit: 45 } })
  expect(await answer(0, ['A'])).toBe(0)

  await call('finish')
  expect(await answer(1, ['A'])).toBe(50026)
  const late = async (student: number, dt: number) =>
    (await call('retry', { result: ['A'], dt }, students[student])).code
  // A time in the future is cut to the present, which is the moment of collection and so too late.
  // One second earlier still counts.
  expect(await late(1, Date.now() + 1)).toBe(50026)
  expect(await late(1, Date.now() - 1000)).toBe(0)
  line.send({ op: 'probleminfo', lessonid, problemid: problemId, msgid: 1 })
  expect(await line.next('probleminfo')).toMatchObject({ limit: 0 })

  // This lifts the limit and undoes the collection, so the refusals below can come only from the
  // lesson's end.
  await call('delay', { limit: -1 })
  vi.setSystemTime(Date.now() + 5000)
  await caller.post('/api/v3/lesson/end')
  expect(await answer(2, ['A'])).toBe(50004)
  expect(await late(2, Date.now())).toBe(50004)
  expect(await late(2, Date.now() - 1000)).toBe(0)
})

it('keeps the names of an anonymous vote and the groupings from those who may not see them', async () => {
  const { answer, read, caller, students } = await sent({ problemType: 3, options, anonymous: true })
  await answer(0, ['B'])
  // Only the distribution is searched, because `unfinished` still carries real names in an
  // anonymous vote.
  expect(JSON.stringify((await read('choice-detail')).data.distribution)).not.toContain('刘子墨')

  const { classroomId } = (await caller.get<{ classroomId: number }>('/api/v3/lesson/basic-info')).data
  const path = `/group/get_classroom_group_list/?classroom_id=${classroomId}`
  expect((await caller.get<ClassroomGroup[]>(path)).data[0]).toMatchObject({ active: false, team_count: 9 })
  expect(await students[0]!.get(path)).toMatchObject({ success: false })
})
