/*
 * Plays a whole peer review through the endpoints: a teacher creates and unlocks a short-answer
 * problem, two of three students answer, a control call launches the review, and grades are sent
 * in. The order matters, because launching hands out only the answers that exist at that moment.
 */
import { expect, it } from 'vitest'
import type { ReviewDetail } from '@/shared/endpoints/reviews'
import type { Caller } from '../../caller'
import { control, inLesson, useService } from '../../test-service'

useService()

const path = '/api/v3/lesson'

it("gives each author another's answer, and takes only a grade for that one", async () => {
  const { caller: teacher, lessonid: lessonId } = await inLesson('陈志远', 'addin')
  const slides = [{ cover: '', problem: { problemType: 5, score: 500 } }]
  const deck = { title: 'Waves', width: 16, height: 9, version: '5.0', slides }
  const created = await teacher.post<{ slides: string[] }>(`${path}/presentation/new`, deck)
  // The part of the slide id before the colon is the problem id.
  const problemId = created.data.slides[0]!.split(':')[0]!
  await teacher.post(`${path}/problem/unlock`, { problemId, limit: -1 })

  const student = async (name: string, content?: string) => {
    const { caller } = await inLesson(name, 'student')
    if (content) await caller.post(`${path}/problem/answer`, { problemId, result: { content } })
    return caller
  }
  // With two answers, each author is given the other's; the third student sent none and so gets no
  // task.
  const [first, second, silent] = [
    await student('王梓涵', 'one'),
    await student('李沐阳', 'two'),
    await student('张雨桐'),
  ]
  const { reviewId } = await control('review', { lessonId })
  const given = async (caller: Caller) =>
    (await caller.post<ReviewDetail>(`${path}/review/get-problem-review-detail`, { problemId })).data
      .problemResultList!

  expect(await given(silent)).toEqual([])
  const [entry] = await given(first)
  expect(entry).toMatchObject({ result: { content: 'two' }, reviewScore: -1 })
  const grade = async (caller: Caller, reviewScore: number) => {
    const body = { reviewId, problemId, problemResultId: entry!.problemResultId, reviewScore }
    return (await caller.post(`${path}/review/submit-review-score`, body)).code
  }
  // Each is refused for its own reason: the second student was given a different answer than
  // `entry`, the silent one has no task, and 510 is above the full score of 500.
  expect([await grade(second, 500), await grade(silent, 0), await grade(first, 510)]).not.toContain(0)
  // A later grade replaces the earlier one, so 0 is what remains, and it still counts as finished.
  expect([await grade(first, 400), await grade(first, 0)]).toEqual([0, 0])
  expect((await first.get(`${path}/review/status-list`)).data).toEqual([{ reviewId, finished: true }])
  expect((await second.get(`${path}/problem/fetch-answer?problem_id=${problemId}`)).data).toMatchObject({
    score: 0,
  })
})
