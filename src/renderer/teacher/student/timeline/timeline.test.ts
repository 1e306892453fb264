// @vitest-environment jsdom
import type { Slide } from '@/shared/records/presentation'
import { CardType } from '@/shared/records/student'
import type { TimelineContent, TimelineEntry } from '@/shared/records/timeline'
import { connectStore, useStore } from '@/store'
import { inMemoryPage } from '@/store/in-memory'
import { createMasterStore } from '@/store/master'
import fc from 'fast-check'
import { beforeEach, expect, it } from 'vitest'
import { createStudentLesson, type StudentLesson } from '../student-lesson'
import { readEntry } from './read-entry'
import { studentTimelineMixin, type StudentTimeline } from './student-timeline-mixin'

// `useStore` comes after the connection is made. All tests share this one store, so each has to
// start from a reset.
await connectStore(inMemoryPage(createMasterStore()).bridge)
const { state, dispatch } = useStore()
const { student } = state

let lesson: StudentLesson
let timeline: StudentTimeline
let slides: Slide[]
/**
 * It runs on from test to test. `dt` is part of an entry's signature, so entries made one after
 * another get different keys.
 */
let clock = 0

// Slide 3 is the one with a question, and is in `problemMap` from the start. The tests may change
// `slides` freely, since the presentation holds the same array and each test gets a new one.
beforeEach(() => {
  dispatch('student/stuReset')
  lesson = createStudentLesson({ send: () => {} })
  timeline = studentTimelineMixin(lesson)
  slides = [1, 2, 3, 4].map(n => ({ id: n, index: n, cover: `${n}.png` }))
  const problem = { problemId: 3, problemType: 4 as const }
  slides[2]!.problem = problem
  lesson.presentationMap.set('9', { width: 800, height: 600, slides })
  lesson.problemMap.set('3', { ...slides[2], problem, Width: 800, Height: 600 })
})

const at = (content: TimelineContent) => ({ ...content, dt: ++clock }) as TimelineEntry
const slide = (n: number, step = -1, total = 0, si = n) =>
  at({ type: 'slide', pres: 9, sid: n, si, step, total })
/**
 * The ids are strings here and numbers in `slide`, so the tests also need both forms to lead to
 * the same slide.
 */
const problem = () => at({ type: 'problem', pres: '9', sid: '3', si: 3, prob: '3', limit: 60 })
const event = (title: string, code?: string) => at({ type: 'event', title, code })
const group = (groupid = 7) => at({ type: 'group', groupid, cat: 'free' })
const board = (action: 'new' | 'nav' | 'clear' | 'autosave' | 'close', boardid = 8) =>
  at({ type: 'board', action, boardid, url: 'saved.png' })
const stroke = () => at({ type: 'draw', boardid: 8, action: 'write', color: 'red', coords: [] })
/**
 * Reads `timeline` at the time of the call, so it also reaches one that a test has put in its
 * place.
 */
const push = (...entries: TimelineEntry[]) => entries.forEach(timeline.addEntry)
const types = () => student.cards.map(({ type }) => type)

/** The pages of the cards, with ~ for a slide that is covered and + for one that is complete, and the shown card in brackets. */
const pages = () =>
  student.cards
    .filter(card => card.type !== CardType.MESSAGE)
    .map(card => {
      const mark = card.type === CardType.SLIDE ? ['', '~', '+'][card.animation!] : ''
      // Any card without a page number reads as "board", a grouping for example. Where that
      // matters, `types` has to be compared as well.
      const page = 'pageIndex' in card ? `${card.pageIndex}${mark}` : 'board'
      return card === timeline.showing.value ? `[${page}]` : page
    })
    .join(' ')

/**
 * The order is that of `CardType`, with which the first test compares the cards. A new type needs
 * an entry at its place here. The stroke makes no card: it belongs to the board before it.
 */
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

// Before `begin`, `setTimeline` only stores the entries. `begin` then builds the cards without the
// announcements that `update` makes.
it('builds each kind of card once, however often the history comes, and announces none of it', () => {
  const history = everyKind()
  timeline.setTimeline(history)
  timeline.begin()
  const cards = [...student.cards]
  // Copies have the same signatures as the known entries, so the merge finds their keys and keeps
  // the entries that are there.
  timeline.setTimeline(history.map(entry => ({ ...entry })))

  expect(types()).toEqual(Object.values(CardType))
  // Compares the objects themselves: a card that was built anew with equal content would fail, as
  // it would have lost what was changed on it.
  expect(student.cards.every((card, n) => card === cards[n])).toBe(true)
  expect(lesson.boardMap.value.get('8')?.lines).toHaveLength(1)
  expect(student.cards[2]).toMatchObject({ pageURL: '/student/blank/', rate: 4 / 3, isComplete: false })
  expect([student.cannotbeclosedMsg, student.canbeclosedMsg, student.toastMsg]).toEqual([null, null, null])
})

// Each case has a name, the entries and the expected `pages`. The entries come from a function, so
// that they are made when the case runs. In "each step", three entries leave two cards: the last
// step completes the first card, while the second stays the shown one.
it.for<[string, () => TimelineEntry[], string]>([
  ['a slide that is shown again', () => [slide(1), slide(2), slide(1)], '1 2 [1]'],
  ['a question, whose slide has no card', () => [slide(3), problem(), slide(3)], '[3]'],
  ['an earlier question', () => [problem(), slide(1), slide(3)], '[3] 1'],
  ['a repeated question', () => [problem(), slide(1), problem()], '[3] 1'],
  ['a slide that gets another number', () => [slide(1), slide(2), slide(2, -1, 0, 3)], '1 [3]'],
  ['builds that have begun', () => [slide(1, 0, 3)], '[1~]'],
  [
    'builds that have begun, announced again after a blackboard',
    () => [slide(1, 0, 3), board('new'), board('close'), slide(1, 0, 3)],
    '[1~] board',
  ],
  ['builds that are complete', () => [slide(1, 0, 3), slide(1, 3, 3)], '[1+]'],
  ['each step', () => [slide(1, 0, 3), slide(1, 1, 3), slide(1, -1, 3)], '1+ [1]'],
  ['builds that were left', () => [slide(1, 0, 3), slide(2, 0, 3)], '1 [2~]'],
  ['builds that were left, and completed later', () => [slide(1, 0, 3), slide(2), slide(1, -1, 3)], '[1+] 2'],
  [
    'builds that are completed again',
    () => [slide(2), slide(1, 3, 3), slide(2), slide(1, 3, 3)],
    '2 1+ 2 [1+]',
  ],
  ['those of the first card', () => [slide(1, 3, 3), slide(2), slide(1, 3, 3)], '[1+] 2'],
  ['builds that are completed twice in a row', () => [slide(1, 3, 3), slide(1, -1, 3)], '[1+]'],
  [
    // The history doesn't tell that the board was closed, and makes the same cards.
    'builds that are completed again after a blackboard',
    () => [slide(2), slide(1, 3, 3), board('new'), board('close'), slide(1, -1, 3)],
    '2 1+ board [1+]',
  ],
  ['a step that the slide does not have', () => [slide(1, 0, 3), slide(1, 4, 3)], '[1]'],
  ['the end of the lesson', () => [slide(1, 0, 3), event('', 'LESSON_FINISH')], '[1]'],
  ['a blackboard', () => [slide(1), board('new')], '1 [board]'],
  ['a closed blackboard', () => [slide(1), slide(2), board('new'), board('close')], '1 [2] board'],
  ['one that was left for a question to be sent', () => [slide(1), board('new'), slide(3)], '[1] board'],
  ['one that is the first thing', () => [board('new'), board('close')], '[board]'],
  ['one to which the teacher returns', () => [board('new'), slide(1), board('nav')], '[board] 1'],
  ['an open one that is told of again', () => [slide(1), board('new'), board('new')], '1 [board]'],
  ['one that is told of again later', () => [board('new'), slide(1), board('new')], 'board [1]'],
])('shows %s', ([, entries, expected]) => {
  // Pushed before `begin`, so the entries are only collected, and the cards are built from all of
  // them in one go.
  push(...entries())
  timeline.begin()
  expect(pages()).toBe(expected)
})

// Compares a page that went through random pushes, lists and late pictures with a new page that
// gets the whole history at once. Both must end with the same cards and the same shown one.
it('has the same cards for everybody, whatever was missed and whenever the pictures come', () => {
  // The values are functions, because an entry must take its time from the clock when its turn
  // comes. Of two builds, steps 0 and 1 are on the way, while 2 and -1 are the end.
  const entry = fc.oneof(
    fc.tuple(fc.constantFrom(1, 2, 4), fc.constantFrom(-1, 0, 1, 2)).map(
      ([n, step]) =>
        () =>
          slide(n, step, 2),
    ),
    fc.constantFrom(
      () => slide(3),
      problem,
      group,
      () => board('new'),
      () => board('nav'),
      () => event('on'),
    ),
  )
  // What goes with an entry: whether its push is lost, whose picture arrives after it, whether the
  // list comes then, and whether it shares its time with the entry before.
  const moment = fc.record({
    entry,
    isMissed: fc.boolean(),
    picture: fc.constantFrom(1, 2, 4),
    isListed: fc.boolean(),
    isAtOnce: fc.boolean(),
  })
  fc.assert(
    fc.property(fc.array(moment, { maxLength: 20 }), moments => {
      const covers = slides.map(({ cover }) => cover)
      const history: TimelineEntry[] = []
      // `beforeEach` runs once for the whole property, not for each generated array, so every run
      // has to empty the store and the entries itself.
      const begin = () => {
        dispatch('student/stuReset')
        lesson.entries.value = new Map()
        timeline = studentTimelineMixin(lesson)
        timeline.begin()
      }
      begin()
      for (const one of slides) one.cover = ''
      for (const { entry, isMissed, picture, isListed, isAtOnce } of moments) {
        // `at` counts up again, so the entry gets the time of the one before: from 5 the clock
        // goes to 4 and back to 5. Equal entries then have equal signatures, and `newKey` must
        // tell them apart.
        if (isAtOnce) clock--
        history.push(entry())
        if (!isMissed) push(history.at(-1)!)
        slides[picture - 1]!.cover = covers[picture - 1]
        if (isListed) timeline.setTimeline(history)
      }
      // The pictures that no moment has brought arrive now, that of slide 3 among them. The list
      // that follows makes the timeline build with them.
      slides.forEach((one, n) => (one.cover = covers[n]))
      timeline.setTimeline(history)
      // Must be read before `begin`, which empties the store.
      const seen = [pages(), types()]
      begin()
      timeline.setTimeline(history)
      expect(seen).toEqual([pages(), types()])
    }),
  )
})

// The grouping is only pushed, so it must stay behind the first message, after which it came. The
// untitled notice must give way to the listed event with its code, which leaves five cards.
it('keeps what only pushes have told in its place, and shows a message once whose event comes later', () => {
  const history = [event('on'), slide(1), event('Live On', 'LIVE_ON'), slide(2)]
  timeline.begin()
  push(history[0]!, group())
  timeline.announce('LIVE_ON')
  expect(student.toastMsg).toMatchObject({ oriMessage: 'LIVE_ON' })
  timeline.setTimeline(history)
  timeline.setTimeline(history)
  expect(types()).toEqual([1, 8, 2, 1, 2])
  // The listed event has already replaced the first notice, so a second one is a message of its
  // own at the end.
  timeline.announce('LIVE_ON')
  expect(types()).toEqual([1, 8, 2, 1, 2, 1])
})

it('shows a post and a message once, though the history has them in another form than the push', () => {
  const post = at({ type: 'post', postid: 6, anon: false })
  const danmu = event('Danmu On', 'DANMU_ON')
  push(post, danmu)
  // The signature leaves out the code, and treats a shared post as a plain one. Both listed
  // entries therefore get the keys of the pushed ones and add no card.
  const { code: _, ...withoutCode } = danmu as TimelineEntry<'event'>
  timeline.setTimeline([{ ...post, type: 'share', cat: 'post' } as TimelineEntry, withoutCode])
  timeline.begin()
  expect(types()).toEqual([CardType.POST, CardType.MESSAGE])
})

// `begin` is not called: what is on a board has to follow from the entries alone, without any
// cards being built.
it('shows what is on a board, also if its strokes are no longer listed', () => {
  timeline.setTimeline([board('new'), board('autosave'), stroke(), board('autosave')])
  expect(lesson.boardMap.value.get('8')).toMatchObject({ url: 'saved.png', lines: [{}] })
  const clear = board('clear')
  // The second round pushes the same `clear` again, which `newKey` gives a key of its own. It is
  // older than the stroke by its time, but comes after it and must still remove it.
  for (const entries of [[clear], [stroke(), clear]]) {
    push(...entries)
    expect(lesson.boardMap.value.get('8')).toMatchObject({ url: undefined, lines: [] })
  }
})

it('announces what is new, and follows a slide whose picture comes late', () => {
  timeline.begin()
  // Without a picture slide 4 gets no card yet, so slide 1 is still the one announced after both
  // pushes.
  slides[3]!.cover = ''
  push(slide(1), slide(4))
  expect(student.cannotbeclosedMsg).toMatchObject({ pageIndex: 1 })
  slides[3]!.cover = 'lumo://error/upload-error'
  // Changing the slide does not build the cards, so the test asks for it. The failure stands as a
  // message in the slide's place, and goes once there is a picture.
  timeline.update()
  expect(student.cards).toMatchObject([{ pageIndex: 1 }, { event: { code: 'SLIDE_UPLOAD_FAILED' } }])
  slides[3]!.cover = '4.png'
  timeline.update()
  expect(student.cards).toMatchObject([{ pageIndex: 1 }, { pageIndex: 4 }])
  expect(student.cannotbeclosedMsg).toBe(student.cards[1])

  push(at({ type: 'quiz', quiz: 4, title: 'Test', total: 3 }))
  expect(student.cannotbeclosedMsg).toBe(student.cards[2])
  const packet = { redpacket: 5, count: 2, total: 300 }
  push(at({ type: 'redpacket', ...packet, detail: [] }))
  expect(student.canbeclosedMsg).toBe(student.cards[3])
  // Cleared so that the check at the end can tell that a changed packet is not announced again.
  dispatch('student/setCanbeclosedMsg', null)
  // For an observer the grouping that follows is not marked as unseen, while the quiz keeps the
  // mark it got before.
  dispatch('student/setObserverMode', true)
  push(at({ type: 'updateredpacket', ...packet, detail: [{ uid: 1 }] }), group())
  expect(student.cards.slice(2)).toMatchObject([{ isUnseen: true }, { length: 1 }, { isUnseen: false }])
  expect(student.canbeclosedMsg).toBeNull()
})

it('keeps the selection and what the student has done on their own card when an earlier one goes', () => {
  timeline.begin()
  push(slide(1), group(), problem())
  const [, , question] = student.cards
  // Selects the question. When the grouping before it goes, the selection has to move from 2 to 1
  // to stay on it.
  dispatch('student/setSlideIndex', 2)
  dispatch('student/updateCard', { key: question!.key, changes: { isComplete: true } })
  timeline.cancelGroup('7')
  // A new entry for the cancelled grouping must not bring its card back.
  timeline.setTimeline([group()])
  expect(student.cards).toMatchObject([{ index: 0 }, { index: 1, isComplete: true }])
  expect(student.cards[1]).toBe(question)
  expect(student.slideIndex).toBe(1)

  // The teacher shows two slides, and deletes the second and the question's.
  push(slide(2), board('new'), slide(4))
  // Selects the card of slide 4, which is about to go. The selection then falls to the shown card
  // at 2, not to the board next to it. The question keeps its card although its slide is gone.
  dispatch('student/setSlideIndex', 4)
  slides.splice(2, 2)
  timeline.update()
  expect(pages()).toBe('1 3 [2] board')
  expect(student.slideIndex).toBe(2)
})

// No card is shown here, so `build` passes the latest one as successor: the quiz at 1, once the
// grouping at 2 is gone.
it('leads from a cancelled grouping to the last activity as long as the class has no slide', () => {
  timeline.begin()
  push(event('on'), at({ type: 'quiz', quiz: 4, title: 'Test', total: 3 }), group())
  dispatch('student/setSlideIndex', 2)
  timeline.cancelGroup('7')
  expect(student.slideIndex).toBe(1)
})

// The first two have no shape of their own: `constructor` is a name that every plain object
// inherits, so only an own property may count. The others have a known type, but lack `url` or
// `pres`, or have `coords` that are no array.
it.for([
  { type: 'constructor' },
  { type: 'share', cat: 'hologram' },
  { type: 'share', cat: 'capture' },
  { type: 'slide', sid: 1 },
  { type: 'draw', boardid: 8, coords: 'none' },
])('skips the entry %j', entry => expect(readEntry(entry)).toBeUndefined())
