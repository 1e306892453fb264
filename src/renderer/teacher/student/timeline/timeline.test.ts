// @vitest-environment jsdom
import type { Slide } from '@/shared/records/presentation'
import { CardType } from '@/shared/records/student'
import type { TimelineContent, TimelineEntry } from '@/shared/records/timeline'
import { connectStore, useStore } from '@/store'
import { inMemoryPage } from '@/store/in-memory'
import { createMasterStore } from '@/store/master'
import { beforeEach, expect, it } from 'vitest'
import { createStudentLesson, type StudentLesson } from '../student-lesson'
import type { Origin } from './card-list'
import { readEntry } from './read-entry'
import { outcomeOf } from './slide-cards'
import { studentTimelineMixin, type StudentTimeline } from './student-timeline-mixin'

await connectStore(inMemoryPage(createMasterStore()).bridge)
const { state, dispatch } = useStore()
const { student } = state

let lesson: StudentLesson
let timeline: StudentTimeline
let slides: Slide[]
let clock = 0

beforeEach(() => {
  dispatch('student/stuReset')
  lesson = createStudentLesson({ send: () => {} })
  timeline = studentTimelineMixin(lesson)
  slides = [
    { id: 1, index: 1, cover: 'one.png' },
    { id: 2, index: 2, cover: 'two.png' },
    { id: 3, index: 3, cover: 'three.png', problem: { problemId: 3, problemType: 4 } },
    { id: 4, index: 4, cover: '' },
    { id: 5, index: 5, cover: 'lumo://error/upload-error' },
  ]
  lesson.presentationMap.set('9', { width: 800, height: 600, slides })
})

const at = (content: TimelineContent) => ({ ...content, dt: ++clock }) as TimelineEntry
const slide = (n: number, step = -1, total = 0) => at({ type: 'slide', pres: 9, sid: n, si: n, step, total })
const problem = () => at({ type: 'problem', pres: '9', sid: '3', si: 3, prob: '3', limit: 60 })
const event = (title: string) => at({ type: 'event', title })
const group = (groupid = 7) => at({ type: 'group', groupid, cat: 'free' })
const board = (action: 'new' | 'nav' | 'clear' | 'autosave') =>
  at({ type: 'board', action, boardid: 8, url: 'saved.png' })
const stroke = () => at({ type: 'draw', boardid: 8, action: 'write', color: 'red', coords: [] })
const push = (...entries: TimelineEntry[]) => entries.forEach(entry => timeline.addEntry(entry))
const types = () => student.cards.map(({ type }) => type)

const everyKind = () => [
  event('on'),
  slide(1),
  problem(),
  at({ type: 'quiz', quiz: 4, title: 'Test', total: 3 }),
  at({ type: 'redpacket', redpacket: 5, count: 2, total: 300, detail: [] }),
  at({ type: 'post', postid: 6, anon: false }),
  at({ type: 'share', cat: 'subjective', pid: 3, spid: 7, anon: true }),
  group(),
  at({ type: 'review', reviewid: 9, prob: 3 }),
  at({ type: 'share', cat: 'capture', url: 'shot.png' }),
  at({ type: 'share', cat: 'board', url: 'board.png' }),
  board('new'),
  stroke(),
  at({ type: 'remark', prob: 3 }),
]

it('builds each kind of card once, however often the history comes, and announces none of it', () => {
  const history = everyKind()
  timeline.setTimeline(history)
  timeline.setTimeline(history, 'replay')
  expect(timeline.setTimeline(history)).toBe(false)

  expect(types()).toEqual(Object.values(CardType))
  expect(lesson.boardMap.get('8')?.lines).toHaveLength(1)
  expect(student.cards[2]).toMatchObject({ pageURL: '/student/blank/', rate: 4 / 3, isComplete: false })
  expect([student.cannotbeclosedMsg, student.canbeclosedMsg, student.toastMsg]).toEqual([null, null, null])
})

it('catches up after a lost connection: repeated slides, messages and strokes, but no known board or outdated autosave', () => {
  const before = [event('on'), slide(1), board('new'), stroke(), board('autosave'), stroke()]
  push(...before.filter(entry => !('action' in entry && entry.action === 'autosave')))
  timeline.setTimeline([...before, event('on'), slide(1), board('new'), stroke()])

  expect(types()).toEqual([1, 2, 12, 1, 2])
  expect(lesson.boardMap.get('8')?.lines).toHaveLength(3)
})

it('shows a message once whose event comes only with a later list', () => {
  const live = (code: string) => at({ type: 'event', title: `title of ${code}`, code })
  const history = [live('LIVE_ON'), live('LIVE_OFF')]
  timeline.announce('LIVE_ON')
  timeline.announce('LIVE_OFF')
  timeline.setTimeline(history, 'replay')
  timeline.setTimeline(history, 'replay')
  expect(student.cards).toHaveLength(2)

  // The next live began while the connection was lost.
  timeline.setTimeline([...history, live('LIVE_ON')], 'live')
  expect(student.cards).toHaveLength(3)
})

it('shows a cleared board empty, also after an autosave', () => {
  timeline.setTimeline([board('new'), stroke(), board('autosave'), stroke()])
  expect(lesson.boardMap.get('8')).toMatchObject({ url: 'saved.png', lines: [{}] })
  push(board('clear'))
  expect(lesson.boardMap.get('8')).toMatchObject({ url: undefined, lines: [] })
})

it('returns to what the class was shown before the boards, once they are closed', () => {
  push(slide(1), slide(2), problem(), slide(2), board('new'))
  timeline.closeBoard()
  expect(timeline.showing.value).toMatchObject({ type: CardType.SLIDE, pageIndex: 2 })
  expect(student.cannotbeclosedMsg).toBeNull()

  push(slide(3), board('nav'))
  expect(student.cannotbeclosedMsg).toMatchObject({ type: CardType.BOARD })
  timeline.closeBoard()
  expect(timeline.showing.value).toMatchObject({ type: CardType.PROBLEM })

  // The teacher has turned on meanwhile.
  push(board('nav'), slide(1))
  timeline.closeBoard()
  expect(timeline.showing.value).toMatchObject({ type: CardType.SLIDE, pageIndex: 1 })
})

it('adds no card for a problem’s slide, reports a failed one, and announces a late picture with the replay', () => {
  const history = [slide(3), slide(5), slide(4)]
  push(...history)
  expect(student.cards).toMatchObject([{ type: 1, event: { code: 'SLIDE_UPLOAD_FAILED' } }])
  slides[3]!.cover = 'four.png'
  timeline.setTimeline(history, 'replay')
  timeline.setTimeline(history, 'replay')
  expect(student.cards).toMatchObject([{ type: 1 }, { src: 'four.png' }])
  expect(student.cannotbeclosedMsg).toBe(student.cards[1])
})

it('announces a question that is read late, also if its own slide came after it', () => {
  const slideProblem = slides[2]!.problem
  delete slides[2]!.problem
  const history = [problem(), slide(3)]
  push(...history)
  slides[2]!.problem = slideProblem
  timeline.setTimeline(history, 'replay')
  expect(student.cannotbeclosedMsg).toMatchObject({ type: CardType.PROBLEM })
  expect(timeline.showing.value).toMatchObject({ type: CardType.PROBLEM })
})

it('completes a question and its peer review once the presentation and the picture can be read', () => {
  const question = slides[2]!
  const history = [problem(), at({ type: 'review', reviewid: 9, prob: 3 })]
  lesson.presentationMap.delete('9')
  timeline.setTimeline(history)
  expect(student.cards).toMatchObject([{ type: CardType.REVIEW, score: undefined }])

  question.cover = 'lumo://error/upload-error'
  question.problem!.score = 5
  lesson.presentationMap.set('9', { slides })
  timeline.setTimeline(history, 'replay')
  expect(timeline.setTimeline(history, 'replay')).toBe(false)
  const cardOf = (type: CardType) => student.cards.find(card => card.type === type)
  expect(cardOf(CardType.PROBLEM)).toMatchObject({ cover: undefined })
  expect(cardOf(CardType.REVIEW)).toMatchObject({ score: 5, pageIndex: 3 })

  question.cover = 'three.png'
  timeline.setTimeline(history, 'replay')
  expect(cardOf(CardType.PROBLEM)).toMatchObject({ cover: 'three.png' })

  // The teacher corrects it after the student has answered.
  const answered = lesson.problemMap.get('3')!
  answered.problem.result = ['B']
  Object.assign(question, { cover: 'corrected.png', problem: { ...question.problem, body: 'corrected' } })
  timeline.setTimeline(history, 'replay')
  expect(cardOf(CardType.PROBLEM)).toMatchObject({ cover: 'corrected.png', body: 'corrected' })
  expect(answered.problem).toMatchObject({ body: 'corrected', result: ['B'] })
})

it('returns to an earlier question with the teacher, and announces no new one', () => {
  const history = [slide(3), problem(), slide(3), slide(1)]
  push(...history)
  const question = student.cards[0]
  expect(timeline.showing.value).toBe(student.cards[1])
  push(slide(3))
  timeline.setTimeline(history, 'replay')
  expect(timeline.showing.value).toBe(question)
  expect(types()).toEqual([CardType.PROBLEM, CardType.SLIDE])
  expect(student.cannotbeclosedMsg).toBeNull()
})

it('numbers the current slide anew when others are added before it', () => {
  push(slide(1), slide(2), at({ type: 'slide', pres: 9, sid: 2, si: 3, step: -1, total: 0 }))
  expect(student.cards).toMatchObject([{ pageIndex: 1 }, { pageIndex: 3 }])
})

it('stays on the current slide when pictures of earlier ones come late, and puts those in their place', () => {
  slides[1]!.cover = ''
  const history = [
    event('on'),
    slide(4, 0, 3),
    slide(4, -1, 3),
    slide(4, -1, 3),
    slide(2, 0, 3),
    slide(1, 0, 3),
  ]
  push(...history)
  dispatch('student/setSlideIndex', 1)
  slides[3]!.cover = 'four.png'
  timeline.setTimeline(history, 'replay')
  slides[1]!.cover = 'two.png'
  timeline.setTimeline(history, 'replay')
  timeline.setTimeline(history, 'replay')
  expect(student.cards).toMatchObject([
    { index: 0, type: CardType.MESSAGE },
    { index: 1, src: 'four.png', animation: 2 },
    { index: 2, src: 'two.png', animation: 0 },
    { index: 3, src: 'one.png', animation: 1 },
  ])
  expect(timeline.showing.value).toBe(student.cards[3])
  expect(student.slideIndex).toBe(3)

  timeline.announce('LESSON_FINISH')
  expect(student.cards[3]).toMatchObject({ animation: 0 })
})

it('shows a half-built slide whose picture comes after the end of the lesson', () => {
  const history = [slide(4, 0, 3)]
  push(...history)
  timeline.announce('LESSON_FINISH')
  slides[3]!.cover = 'four.png'
  timeline.setTimeline(history, 'replay')
  expect(student.cards.at(-1)).toMatchObject({ src: 'four.png', animation: 0 })
})

it('stays on an animated slide that is shown again with its picture, when late ones are added before it', () => {
  slides[0]!.cover = slides[1]!.cover = ''
  const history = [slide(1, 2, 2), slide(2)]
  push(...history)
  slides[0]!.cover = 'one.png'
  history.push(slide(1, 2, 2))
  push(history[2]!)
  timeline.setTimeline(history, 'replay')
  slides[1]!.cover = 'two.png'
  timeline.setTimeline(history, 'replay')
  expect(student.cards).toMatchObject([{ src: 'one.png' }, { src: 'two.png' }, { src: 'one.png' }])
  expect(timeline.showing.value).toBe(student.cards[2])
})

it('goes on with the teacher’s slide when whoever has just come gets its picture last', () => {
  slides[1]!.cover = ''
  const history = [slide(2), slide(4)]
  timeline.setTimeline(history)
  slides[1]!.cover = 'two.png'
  timeline.setTimeline(history, 'replay')
  expect(student.cannotbeclosedMsg).toBeNull()
  slides[3]!.cover = 'four.png'
  timeline.setTimeline(history, 'replay')
  expect(student.cannotbeclosedMsg).toMatchObject({ src: 'four.png' })
})

it('goes on with the teacher’s slide when several pictures come late, the earlier one first', () => {
  slides[1]!.cover = ''
  const history = [slide(1), slide(4), slide(2)]
  push(...history)
  slides[3]!.cover = 'four.png'
  timeline.setTimeline(history, 'replay')
  // Otherwise the student would no longer be on the class screen's card, and stay behind.
  expect(timeline.showing.value).toMatchObject({ src: 'one.png' })
  slides[1]!.cover = 'two.png'
  timeline.setTimeline(history, 'replay')
  expect(timeline.showing.value).toMatchObject({ src: 'two.png' })
  expect(student.cannotbeclosedMsg).toMatchObject({ src: 'two.png' })
})

it('stays on the current slide when the teacher is on a question that is not sent yet, and an earlier picture comes', () => {
  const history = [slide(1), slide(4), slide(3)]
  push(...history)
  slides[3]!.cover = 'four.png'
  timeline.setTimeline(history, 'replay')
  expect(timeline.showing.value).toMatchObject({ src: 'one.png' })
})

interface Shown {
  slide?: Partial<Slide>
  steps?: [step: number, total: number]
  had?: (0 | 1 | 2)[]
  origin?: Origin
  isBuilt?: boolean
}
const failed = { cover: 'lumo://error/export-error' }
it.for<[string, Shown, unknown]>([
  ['no picture yet', { slide: { cover: '' } }, 'skip'],
  ['a question', { slide: { problem: {} } }, 'skip'],
  ['a picture that failed', { slide: failed }, 'report'],
  ['a picture that failed, in a replay', { slide: failed, origin: 'replay' }, 'skip'],
  ['a missing slide in a replay', { origin: 'replay' }, 0],
  ['a known slide in a replay', { origin: 'replay', isBuilt: true, had: [0] }, 'refresh'],
  ['a slide that is shown again', { had: [0] }, 0],
  ['a begun animation', { steps: [0, 3] }, 1],
  ['a begun animation of a known slide', { steps: [2, 3], had: [1] }, 0],
  ['a step that the slide does not have', { steps: [4, 3] }, 'unmask'],
  ['a complete animation', { steps: [-1, 3] }, 2],
  ['an animation that is completed', { steps: [3, 3], had: [1] }, 'complete'],
  ['a completed slide that is still the last', { steps: [3, 3], had: [0, 0, 2] }, 'complete'],
  ['a completed slide that others have followed', { steps: [3, 3], had: [0, 2, 0] }, 'repeat'],
])(
  'decides about %s',
  ([, { slide, steps: [step, total] = [-1, 0], had = [], origin = 'live', isBuilt = false }, outcome]) => {
    const earlier = had.map((animation, index) => ({ animation, index }))
    const where = { origin, isBuilt, lastIndex: 2 }
    expect(outcomeOf({ step, total }, { cover: 'one.png', ...slide }, earlier, where)).toBe(outcome)
  },
)

it.for([
  { name: 'begun', steps: [[1, 0]], animations: [1], shown: 0 },
  {
    name: 'completed',
    steps: [
      [1, 0],
      [1, 3],
    ],
    animations: [2],
    shown: 0,
  },
  {
    name: 'stepped through',
    steps: [
      [1, 0],
      [1, 1],
      [1, -1],
    ],
    animations: [2, 0],
    shown: 1,
  },
  {
    name: 'left unfinished',
    steps: [
      [1, 0],
      [2, 0],
    ],
    animations: [0, 1],
    shown: 1,
  },
  {
    name: 'returned to',
    steps: [
      [1, 0],
      [2, 0],
      [1, -1],
    ],
    animations: [2, 0],
    shown: 0,
  },
  {
    name: 'completed twice',
    steps: [
      [1, -1],
      [2, 0],
      [1, -1],
    ],
    animations: [2, 0, 2],
    shown: 2,
  },
])('follows an animated slide that is $name', ({ steps, animations, shown }) => {
  push(event('on'), ...steps.map(([n, step]) => slide(n!, step, 3)))
  expect(student.cards.slice(1)).toMatchObject(animations.map(animation => ({ animation })))
  expect(student.cannotbeclosedMsg?.index).toBe(shown + 1)
  expect(timeline.showing.value).toBe(student.cannotbeclosedMsg)
})

it('keeps the selection and later changes on their own card when an earlier one is removed', () => {
  push(slide(1), group(), problem())
  const { key } = student.cards[2]!
  dispatch('student/setSlideIndex', 2)
  timeline.cancelGroup('7')
  dispatch('student/updateCard', { key, changes: { isComplete: true } })
  timeline.setTimeline([group()], 'replay')

  expect(student.cards).toMatchObject([{ index: 0 }, { key, index: 1, isComplete: true }])
  expect(student.slideIndex).toBe(1)

  // The teacher deletes the problem's slide, and then collects the answers.
  slides.splice(2, 1)
  timeline.setTimeline([problem()], 'replay')
  expect(types()).toEqual([CardType.SLIDE, CardType.PROBLEM])
  lesson.problemMap.get('3')!.problem.isFinished = true
  timeline.setTimeline([problem()], 'replay')
  expect(types()).toEqual([CardType.SLIDE])
  expect(student).toMatchObject({ slideIndex: 0, cannotbeclosedMsg: null })
  expect(timeline.showing.value).toBe(student.cards[0])
})

it('leads a repeated announcement to the first card, and spares observers the groups', () => {
  push(problem(), slide(1), problem())
  expect(student.cannotbeclosedMsg).toBe(student.cards[0])
  dispatch('student/setObserverMode', true)
  push(group())
  expect(student.cannotbeclosedMsg).toBe(student.cards[0])

  const packet = { redpacket: 5, count: 2, total: 300 }
  push(at({ type: 'redpacket', ...packet, detail: [] }))
  dispatch('student/setCanbeclosedMsg', null)
  push(at({ type: 'updateredpacket', ...packet, detail: [{ uid: 1 }] }))
  expect(student.cards.slice(3)).toMatchObject([{ length: 1 }])
  expect(student.canbeclosedMsg).toBeNull()
})

it.for([
  { type: 'constructor' },
  { type: 'share', cat: 'hologram' },
  { type: 'share', cat: 'capture' },
  { type: 'slide', sid: 1 },
  { type: 'draw', boardid: 8, coords: 'none' },
])('skips the entry %j', entry => expect(readEntry(entry)).toBeUndefined())
