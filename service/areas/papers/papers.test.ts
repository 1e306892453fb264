/*
 * Follows quizzes from publishing to results: a scored paper, a paper of polls answered by
 * simulated students, and an uploaded paper with pictures. The teacher publishes and reads the
 * statistics, while students hand in through the phone's endpoints. The refusal codes are checked
 * too, since they tell a second hand-in from one that comes too late.
 */
import { expect, it } from 'vitest'
import type { PaperListing, QuizStatistics } from '@/shared/endpoints/papers'
import { control, inLesson, useService } from '../../test-service'

useService()

const path = '/api/v3/lesson/quiz'

/**
 * Looks the paper's id up once, while it is still listed as unpublished. `publish` can therefore
 * be called a second time with the same id, after the paper has left that list.
 */
async function published(title: string) {
  const teacher = await inLesson('陈志远', 'addin')
  const list = async () => (await teacher.caller.get<PaperListing>(`${path}/list`)).data
  const { paperId } = (await list()).paper.find(paper => paper.title === title)!
  const publish = () => teacher.caller.post<{ quizId: number }>(`${path}/publish`, { paperId })
  const statistics = async (id: number) =>
    (await teacher.caller.get<QuizStatistics>(`${path}/lesson_quiz_results?quiz_id=${id}`)).data
  return { ...teacher, list, publish, statistics }
}

it('publishes a paper once, scores what is handed in, and takes nothing after the end', async () => {
  const { caller, line, list, publish, statistics } = await published('力学随堂测验')
  const [early, late] = [await inLesson('Priya Nair', 'student'), await inLesson('Emma Clarke', 'student')]
  const { quizId } = (await publish()).data
  expect(await early.line.next('newquiz')).toMatchObject({ quiz: { quiz: quizId, total: 8 } })
  expect((await publish()).code).not.toBe(0)
  // Finishing is refused to a student, and the quiz has to stay open for the hand-ins below.
  expect((await early.caller.post(`${path}/finish`, { quizId })).code).not.toBe(0)

  // One entry for each of the eight questions. The list must have the full length, so a question
  // without a choice is sent as null.
  const sheet = { quizId, choices: [1, 0, 1, 2, 1, 0, 0, null] }
  await early.caller.post('/phone/calls/hand-in', sheet)
  expect(await early.caller.post('/phone/calls/hand-in', sheet)).toMatchObject({ code: 50028 })
  await caller.post(`${path}/finish`, { quizId: String(quizId) })
  expect(await line.next('quizfinished')).toMatchObject({ quizid: quizId })
  // This student has handed in nothing so far, so the refusal can only come from the quiz being
  // over.
  expect(await late.caller.post('/phone/calls/hand-in', sheet)).toMatchObject({ code: 50026 })

  const result = await statistics(quizId)
  expect(result).toMatchObject({ total: 1, quizFinished: true, isAllPoll: false })
  // The empty ranges are in the result as well, with a count of 0, and are filtered out here.
  expect(result.data.filter(({ count }) => count)).toEqual([{ from: 70, to: 80, count: 1 }])
  expect(await list()).toMatchObject({ quiz: [{ quizId, end: true }], paper: [{ title: '课堂反馈问卷' }] })
})

it('has the simulated class hand in a paper of polls', async () => {
  const { lessonid, publish, statistics } = await published('课堂反馈问卷')
  await control('class', { lessonId: lessonid, students: 5, behaviours: ['takingQuizzes'], answerWithin: 50 })
  const { quizId } = (await publish()).data
  // Polls count towards `total` as hand-ins, but give no distribution of scores.
  await expect.poll(() => statistics(quizId)).toMatchObject({ total: 5, isAllPoll: true, data: [] })
})

it('shows students the pictures of an uploaded paper’s questions, but not the answers', async () => {
  const { caller } = await inLesson('陈志远', 'addin')
  const { id } = (await caller.get<{ id: number }>('/api/v3/user/basic-info')).data
  const Bullets = [{ Label: 'A' }, { Label: 'B' }]
  // The second slide has no problem on it and must not turn into a question.
  const Slides = [{ Problem: { Bullets, Answer: 'B' }, Shapes: [{ URL: 'https://files/1.png' }] }, {}]
  const paper = { UserID: id, Auth: caller.cookie.replace('sid=', ''), Title: '期中', Slides }
  const { paperID } = await caller.post('/api/new_paper', paper)
  await caller.post(`${path}/publish`, { paperId: paperID })

  const student = await inLesson('Priya Nair', 'student')
  const { quizzes } = await student.caller.get('/phone/calls/quizzes')
  const question = { body: '', pictures: ['https://files/1.png'], options: ['A', 'B'] }
  expect(quizzes).toMatchObject([{ title: '期中', questions: [question] }])
  // `toMatchObject` ignores additional fields, so the absence of the answer needs a check of its
  // own, at any depth.
  expect(JSON.stringify(quizzes)).not.toContain('answer')
})
