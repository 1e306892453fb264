// @vitest-environment jsdom
import type { ServiceQuestion } from '@/shared/records/questions'
import { AITaskStatus, CoursewareParseStatus } from '@/shared/service-constants'
import { connectStore, useStore } from '@/store'
import { inMemoryPage } from '@/store/in-memory'
import { createMasterStore } from '@/store/master'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { effectScope } from 'vue'
import { aiProblemsApiMixin } from './ai-problems-api-mixin'
import { aiProblemsMixin } from './ai-problems-mixin'
import { insertedQuestion, isProblem, typedAnswer, type GeneratedProblem } from './generated-problem'

/**
 * `vi.mock` calls are moved above the imports, so the mock that their factories use has to be
 * hoisted with them.
 */
const service = vi.hoisted(() => ({ call: vi.fn() }))
vi.mock('@/renderer/common/bridge', () => ({ bridge: {} }))
vi.mock('@/renderer/common/track-reporter', () => ({ trackReporter: { reportClickLog: vi.fn() } }))
vi.mock('@/renderer/common/call-service', () => ({ callService: service.call }))
await connectStore(inMemoryPage(createMasterStore()).bridge)
// Questions are stored under the user's id, and without one `cacheProblems` returns before it
// writes. The tests look for them under 7.
useStore().dispatch('setUser', { id: 7, name: '林' } as never)

const tips = { taskRunning: vi.fn(), serviceError: vi.fn(), resultEmpty: vi.fn(), commonError: vi.fn() }
const parseAgain = vi.fn()
const scope = effectScope()
let api: ReturnType<typeof aiProblemsApiMixin>
let cards: ReturnType<typeof aiProblemsMixin>

/** The task as the service tells it. */
let task: { task_state: AITaskStatus; result?: ServiceQuestion[]; group_count?: number } | 'unreachable'

const refused = (code: number, details?: string) => ({ ok: false, reason: 'refused', code, details })
const unreachable = { ok: false, reason: 'unreachable', isTemporary: true, isNetworkError: true }

beforeEach(() => {
  vi.useFakeTimers()
  vi.clearAllMocks()
  localStorage.clear()
  // `task` is read at the moment of the call, so a test changes the service's answer halfway by
  // assigning to it.
  service.call.mockImplementation(async () =>
    task === 'unreachable' ? unreachable : { ok: true, data: task },
  )
  scope.run(() => {
    // Both mixins work on the same `generation`, so what `cards` changes can be read from `api`.
    api = aiProblemsApiMixin(tips, parseAgain)
    cards = aiProblemsMixin(api)
  })
  Object.assign(api.generation, { pptId: 'p1', localPath: 'C:\\a b.pptx' })
})
afterEach(() => vi.useRealTimers())

/**
 * The page defaults to one more than the group, so group 0 is on page 1 and group 2 on page 3.
 */
const single = (Title: string, Group: number, Page: number | string = Group + 1): ServiceQuestion => ({
  ...{ Title, Group, Page, ProblemType: 1, Answer: ['A'] },
  Options: [{ key: 'A', value: 'yes' }],
})
const shown = () => api.generation.problems.map(card => (isProblem(card) ? card.Title : card.msg))
const cardAt = (index: number) => api.generation.problems[index] as GeneratedProblem

/** Has the service finish with these questions, and waits until the cards have typed themselves out. */
async function generate(...result: ServiceQuestion[]): Promise<void> {
  task = { task_state: AITaskStatus.COMPLETED, result }
  api.tryGenerateProblems('text')
  await vi.advanceTimersByTimeAsync(60_000)
}

it('keeps the questions of the latest presentations only', async () => {
  const stored = Object.fromEntries(
    Array.from({ length: 30 }, (_, n) => [`${n}.pptx`, { id: '', groups: [] }]),
  )
  localStorage.setItem('AI_PROBLEMS', JSON.stringify({ 7: stored }))
  api.generation.localPath = '15.pptx'
  await generate(single('one', 0))
  const kept = Object.keys(JSON.parse(localStorage.getItem('AI_PROBLEMS')!)[7])
  // The presentation in use is taken out first, which leaves 29. The last 19 of these begin at
  // `10.pptx`, and `15.pptx` is put back at the end as the newest, which makes 20.
  expect([kept.length, kept[0], kept.at(-1)]).toEqual([20, '10.pptx', '15.pptx'])
})

it('follows a task from the queue to its last question', async () => {
  const { generation } = api
  task = { task_state: AITaskStatus.NOTSTARTED }
  api.tryGenerateProblems('text')
  await vi.advanceTimersByTimeAsync(3000)
  expect([generation.progress.state, generation.progressDone]).toEqual([CoursewareParseStatus.QUEUING, false])

  // The groups arrive as 3 and 0, but the cards are expected in the order of the slides.
  task = { task_state: AITaskStatus.RUNNING, result: [single('late', 3), single('first', 0)], group_count: 4 }
  await vi.advanceTimersByTimeAsync(10_000)
  expect([shown(), generation.totalGroups, generation.generateDone]).toEqual([['first', 'late'], 4, false])

  task = 'unreachable'
  await vi.advanceTimersByTimeAsync(10_000)
  const rejected = { isReject: true, Group: 1, msg: '敏感' }
  const illegal = { ...single('no options', 2), Options: [] }
  // `other` shares group 0 with `first`, so it becomes an alternative instead of a card. A choice
  // question without options isn't legal and gets no card, while the refusal takes its place
  // between the groups as a message.
  await generate(single('first', 0), single('other', 0), single('late', 3), rejected, illegal)
  expect([shown(), generation.generateDone]).toEqual([['first', '敏感', 'late'], true])
  // The stored groups keep the order of arrival, 3 before 0, from the reply of the running task.
  // The refused group 1 has no entry.
  expect(JSON.parse(localStorage.getItem('AI_PROBLEMS')!)).toMatchObject({
    7: { 'C:\\a b.pptx': { id: api.idOf('C:\\a b.pptx'), groups: [{ group: 3 }, { group: 0 }] } },
  })
})

it('drops what belongs to an earlier start', async () => {
  task = { task_state: AITaskStatus.RUNNING, result: [single('old', 0), single('older', 1)] }
  api.tryGenerateProblems('text')
  // The first card is out by now and the second is still to come, so the restart has something
  // pending to drop.
  await vi.advanceTimersByTimeAsync(3100)
  expect(shown()).toEqual(['old'])
  api.restart()
  await vi.advanceTimersByTimeAsync(20_000)
  expect([shown(), api.generation.progressDone]).toEqual([[], false])
})

it.each([
  [refused(20012), () => expect(tips.taskRunning).toHaveBeenCalledOnce()],
  [
    refused(500002),
    () => expect(tips.commonError).toHaveBeenCalledWith(expect.stringContaining('文字内容过少')),
  ],
  [refused(1, '服务维护中'), () => expect(tips.serviceError).toHaveBeenCalledWith('服务维护中')],
])('shows why the text was refused, and stops asking: %o', async (reply, check) => {
  task = { task_state: AITaskStatus.NONE }
  // Just the first call is refused; a further one would be answered with `task`.
  service.call.mockResolvedValueOnce(reply)
  api.tryGenerateProblems('text')
  await vi.advanceTimersByTimeAsync(10_000)
  check()
  // Whether the running task is this presentation's own is asked once.
  expect(service.call).toHaveBeenCalledTimes(reply.code === 20012 ? 2 : 1)
})

it('types out the blanks and their answers', async () => {
  const Blanks = [{ Answers: ['0.5', '1/2'] }, { Answers: ['2'] }]
  // The page comes as a string here, and `formatProblem` turns it into the number 3.
  await generate({ Title: 'T is #Blank:1#, f is #Blank:2#', ProblemType: 4, Blanks, Group: 0, Page: '3' })
  const card = cardAt(0)
  expect(card.Body.Typeing).toBe('T is ___________, f is ___________')
  // The stored answer separates the blanks with semicolons, the typed one puts a space after each.
  expect([typedAnswer(card)?.Content, typedAnswer(card)?.Typeing]).toEqual(['0.5/1/2;2', '0.5/1/2 2 '])
  // The add-in gets the title with its markers, not the underscores of the card. The score is 2
  // because each of the two blanks counts 1.
  expect(insertedQuestion(card)).toEqual({
    ...{ ID: 1, Title: 'T is #Blank:1#, f is #Blank:2#', Score: 2, ProblemType: 4, Index: 3, Group: 0 },
    Blanks: Blanks.map(blank => ({ ...blank, Score: 1, CaseSensitive: false, FuzzyMatch: false })),
  })
})

it('changes a card in turn, remembers what was done with each, and moves the later pages on', async () => {
  // Four questions make three cards, since `b1` and `b2` are alternatives in group 1.
  await generate(single('a1', 0), single('b1', 1), single('b2', 1), { ...single('c1', 2), ProblemType: 3 })
  cards.handleChangeProblem(cardAt(1))
  // An insertion for group 0 moves groups 1 and 2 from pages 2 and 3 to 3 and 4, and leaves group
  // 0 on page 1.
  cards.updateProblemPosition(cardAt(0))
  await vi.advanceTimersByTimeAsync(5000)
  // The request goes out before the first `await` inside, so the call can be checked without
  // waiting for the reply.
  void cards.handlePraise(cardAt(1))
  expect([shown(), cardAt(1).isRefresh]).toEqual([['a1', 'b2', 'c1'], true])
  expect(service.call.mock.lastCall?.[2]).toEqual({ id: 'p1', group: 1, index: 1, feedback: true })

  expect([0, 1, 2].map(n => [cardAt(n).Page, cardAt(n).Position.Typeing])).toEqual([
    [1, '推荐位置：第1页后'],
    [3, '推荐位置：第3页后'],
    [4, '推荐位置：第4页后'],
  ])
  // Two alternatives take turns: (1 + 1) % 2 leads back to `b1`. Its page has moved on although it
  // wasn't on display, and the praise for `b2` doesn't show on it.
  cards.handleChangeProblem(cardAt(1))
  expect([cardAt(1).Title, cardAt(1).Page, cardAt(1).Feedback]).toEqual(['b1', 3, null])
  cards.handleChangeProblem(cardAt(1))
  expect(cardAt(1).Feedback).toBe(true)
  // Praising a card that is already praised takes the praise back, which is sent as null.
  void cards.handlePraise(cardAt(1))
  expect(service.call.mock.lastCall?.[2]).toMatchObject({ feedback: null })
  // A question of type 3 is passed on with its options but without an answer.
  expect(insertedQuestion(cardAt(2))).toEqual({
    ...{ ID: 3, Title: 'c1', ProblemType: 3, Index: 4, Group: 2 },
    Options: [{ key: 'A', value: 'yes' }],
  })
})
