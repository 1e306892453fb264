/*
 * Checks first how slide text becomes grouped questions, then the life of a task as one person
 * sees it through the routes. The second part depends on its order: the control route holds or
 * releases the queue so that a state lasts long enough to be read, and a new start succeeds only
 * once the task before it is over.
 */
import type { ServiceQuestion } from '@/shared/records/questions'
import { AITaskStatus } from '@/shared/service-constants'
import { describe, expect, it } from 'vitest'
import { control, signedIn, useService } from '../../test-service'
import { composeQuestions } from './compose'

const path = '/v/course_meta/problem_generate'
const page = (n: number, title: string, ...lines: string[]) =>
  `\n\n ## P${n} ${title}${lines.map(line => `\n- ${line}`).join('')}`

const slides = [
  page(1, 'Waves', 'A wave carries energy but no matter.', 'Its speed is 340 m/s in air'),
  page(2, 'Sound', 'Sound is a <sup>longitudinal</sup> wave', 'Are there <b>transverse</b> ones?'),
  page(3, 'Light', 'Light needs no medium', 'It covers 300000 km each second', 'It is a **transverse** wave'),
  page(4, 'Forbidden', '不要参加赌博'),
]

it('composes questions of every type from what the slides say', () => {
  const groups = composeQuestions(`# Waves${slides.slice(0, 3).join('')}`)
  const questions = groups.flat()
  expect(new Set(questions.map(({ ProblemType }) => ProblemType))).toEqual(new Set([1, 2, 3, 4, 5]))
  expect(new Set(questions.map(({ Title }) => Title)).size).toBe(questions.length)
  expect(questions[0]).toMatchObject({ Title: 'Which of these belongs to “Waves”?', Page: 1, Group: 0 })
  const { Options = [], Answer = [] } = questions[0]!
  const right = Options.filter(({ key }) => Answer.includes(key)).map(({ value }) => value)
  // The slide's line ends in a full stop, the option's value does not.
  expect(right).toEqual(['A wave carries energy but no matter'])
  // Group counts from 0, so the fourth slide is group 3. The array pattern also demands that this
  // group has exactly one question.
  expect(composeQuestions(slides.join('')).at(-1)).toMatchObject([{ Group: 3, isReject: true }])
})

describe('a task', () => {
  useService()

  it('waits in the queue, hands out its questions and can be repeated, but only one at a time', async () => {
    const lin = await signedIn('林晓燕')
    const send = (id: string, text: string) => lin.post(path, { id, text }) as Promise<{ errcode?: number }>
    const status = async (id: string) =>
      (
        await lin.get<{ user_state: number; task_state: number; result: ServiceQuestion[] }>(
          `${path}?id=${id}`,
        )
      ).data
    const text = `# Waves${slides.join('')}`.padEnd(300, '\n')
    await control('questions', { hold: true, pace: 5 })

    // One character below startTask's minimum of 300.
    expect(await send('a', text.slice(0, 299))).toMatchObject({ errcode: 500002 })
    expect(await send('a', text)).toMatchObject({ errcode: 0 })
    expect(await send('b', text)).toMatchObject({ errcode: 20012 })
    // user_state comes from the waiting task a; b was refused before a task was stored, hence
    // NONE.
    expect(await status('b')).toMatchObject({
      user_state: AITaskStatus.NOTSTARTED,
      task_state: AITaskStatus.NONE,
    })

    await control('questions', { hold: false })
    await expect.poll(() => status('a')).toMatchObject({ task_state: AITaskStatus.COMPLETED, group_count: 4 })
    const { result } = await status('a')
    // The first round of release takes one question from each group, before any group gives its
    // second.
    expect(result.slice(0, 4).map(({ Group }) => Group)).toEqual([0, 1, 2, 3])
    expect((await lin.get(`${path}_result?id=a`)).data).toEqual({ result })

    await control('questions', { hold: true })
    await send('b', text)
    // Hold is not sent here and stays on, so the next b cannot leave the queue either.
    await control('questions', { fail: true })
    expect(await status('b')).toMatchObject({ task_state: AITaskStatus.FAILED })
    await send('b', text)
    await lin.post('/v/course_meta/cancel_problem_generate', { id: 'b' })
    // Both tasks are called b; the newer, cancelled one is found, not the failed one.
    expect(await status('b')).toMatchObject({
      user_state: AITaskStatus.NONE,
      task_state: AITaskStatus.CANCEL,
    })
  })
})
