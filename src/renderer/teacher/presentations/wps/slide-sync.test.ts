// @vitest-environment jsdom
import { callService } from '@/renderer/common/call-service'
import type { DocumentChange } from '@/shared/cloud-document'
import { LessonAllStatus } from '@/shared/constants'
import type { SlideOperation } from '@/shared/endpoints/presentations'
import type { Presentation, Slide } from '@/shared/records/presentation'
import { connectStore, useStore } from '@/store'
import { inMemoryPage } from '@/store/in-memory'
import { createMasterStore } from '@/store/master'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { SlideSync } from './slide-sync'

vi.mock('@/renderer/common/call-service')
// The store has to be connected before useStore() is called below. The tests share it, so the
// hooks reset the lesson and its status.
await connectStore(inMemoryPage(createMasterStore()).bridge)
const { state, dispatch } = useStore()

/**
 * What the service has accepted, in order. A reply queued with mockResolvedValueOnce bypasses
 * answer(), so a failed call leaves no trace here.
 */
let operations: SlideOperation[]
/** The slides that the service says it has. */
let stored: { id: string }[] = []

/** The service calls the slides of a new presentation "s0", "s1" and so on, and an added one by its cover. */
function answer(method: string, _path: string, body: { slides?: object[]; operations?: SlideOperation[] }) {
  if (method === 'GET') return { slides: stored }
  // A body without operations counts as a creation. Two slides are answered with "s0:1" and
  // "s1:2", and the tests then know them as s0 and s1.
  if (!body.operations) return { id: '7', slides: body.slides!.map((_, n) => `s${n}:${n + 1}`) }
  operations.push(...body.operations)
  return body.operations.map(({ op, data }) => (op === 'add' ? { data: data.map(({ cover }) => cover) } : {}))
}

beforeEach(() => {
  vi.useFakeTimers()
  operations = []
  vi.mocked(callService).mockImplementation(((...call: Parameters<typeof answer>) =>
    Promise.resolve({ ok: true, data: answer(...call) })) as never)
  dispatch('setLessonStatus', LessonAllStatus.waiting)
})
afterEach(() => {
  vi.useRealTimers()
  dispatch('setLesson', null)
})

/** Opens a document whose slides have these ids. */
async function open(ids: string[], earlier: Presentation[] = []) {
  const post = vi.fn()
  // With a first picture at hand, the constructor handles it at once instead of asking the page.
  // Its id matches no slide, so takePictures falls back to index 0.
  const uploadSlides = [{ index: 0, id: 'of an earlier lesson', cover: 'first', key: 'first' }]
  const info = { title: '光', width: 16, height: 9, total: ids.length, uploadSlides }
  const onResumed = vi.fn()
  const options = { post, onDelayed() {}, onCreated() {}, onParsed() {}, onChanged() {}, onResumed }
  const sync = new SlideSync(info, options, earlier)
  // Lets the turn that the constructor queued run before the test sends anything.
  await vi.advanceTimersByTimeAsync(0)
  // Indexes are given before the slice, so parse(2) still names the third slide as 2. The text
  // matters when a document is compared with earlier ones.
  const parse = (from = 0, to = ids.length, text = '') =>
    sync.handle({
      op: 'parseslides',
      data: ids.map((slideId, index) => ({ index, slideId, shapes: [{ text }] })).slice(from, to),
    })
  return { sync, post, parse, onResumed }
}

/** A document of one letter for each slide, in which capitals are new. */
const change = (after: string, removed = ''): DocumentChange => ({
  operations: [
    { Type: 'move', SlideId: '' },
    ...[...removed].map(SlideId => ({ Type: 'remove', SlideId })),
    ...(after.match(/[A-Z]/g) ?? []).reverse().map(SlideId => ({ Type: 'add', SlideId })),
  ],
  WPSSlides: [...after].map(id => ({ WPSSlideId: id, cover: id })),
})
/**
 * One add carries a run of neighbouring new slides that go behind prevId, or to the front if that
 * is 0.
 */
const add = (prevId: string | 0, covers: string) => ({
  op: 'add',
  prevId,
  data: [...covers].map(cover => ({ cover })),
})

// The document starts as "abc", with the service's ids s0, s1 and s2. In the first case b is s1
// and z was never there, so one id is deleted. In the last, X goes in behind s0, and the sequence
// after it puts X between s2 and s0.
it.for([
  {
    name: 'removals, one of them unknown',
    after: 'ac',
    removed: 'bz',
    sent: [{ op: 'delete', data: ['s1'] }],
  },
  { name: 'additions in two places', after: 'aXYZbcW', sent: [add('s0', 'XYZ'), add('s2', 'W')] },
  { name: 'an addition at the front', after: 'Xabc', sent: [add(0, 'X')] },
  { name: 'a move', after: 'cab', sent: [{ op: 'sequence', data: ['s2', 's0', 's1'] }] },
  {
    name: 'all at once',
    after: 'cXa',
    removed: 'b',
    sent: [{ op: 'delete', data: ['s1'] }, add('s0', 'X'), { op: 'sequence', data: ['s2', 'X', 's0'] }],
  },
])('follows $name', async ({ after, removed, sent }) => {
  const { sync, parse } = await open([...'abc'])
  parse()
  sync.handle({ op: 'changeslides', data: change(after, removed) })
  // Longer than resendDelay, so an operation that was sent twice would show up below.
  await vi.advanceTimersByTimeAsync(30_000)

  expect(operations).toEqual(sent)
  expect(state.presentation!.slides.map(slide => [slide.WPSSlideId, slide.index])).toEqual(
    [...after].map((id, index) => [id, index]),
  )
  expect(state.lessonStatus).toBe(LessonAllStatus.qr)
})

it('has the service add a slide later if that fails, and delete what a lost reply has left there', async () => {
  const { sync, parse } = await open([...'ab'])
  parse()
  await vi.advanceTimersByTimeAsync(30_000)
  const failure = { ok: false, message: 'timeout' } as never
  vi.mocked(callService).mockResolvedValueOnce(failure).mockResolvedValueOnce(failure)
  sync.handle({ op: 'changeslides', data: change('aXb') })
  // Short of the ten seconds of resendDelay: the change has failed and no resend has run, yet the
  // lesson status is already back at qr.
  await vi.advanceTimersByTimeAsync(5000)
  expect([operations, state.lessonStatus]).toEqual([[], LessonAllStatus.qr])
  // "unknown" is the slide that the service added without its reply arriving. The document has no
  // slide with that id, so it is deleted before X is added anew.
  stored = [{ id: 's0' }, { id: 'unknown' }, { id: 's1' }]
  await vi.advanceTimersByTimeAsync(30_000)
  expect(operations).toEqual([{ op: 'delete', data: ['unknown'] }, add('s0', 'X')])
  expect(state.presentation!.slides.map(({ id }) => id)).toEqual(['s0', 'X', 's1'])
})

it('tells the class of a change that the service has made although its reply was lost', async () => {
  const { sync, parse } = await open([...'ab'])
  parse()
  await vi.advanceTimersByTimeAsync(30_000)
  dispatch('setLesson', { lessonId: 1 })
  dispatch('setSocketMsg', null)
  vi.mocked(callService).mockResolvedValueOnce({ ok: false, message: 'timeout' } as never)
  // The service has already dropped s0. The resend finds its list equal to the document, so no
  // operation goes out, but the class must still be told.
  stored = [{ id: 's1' }]
  sync.handle({ op: 'changeslides', data: change('b', 'a') })
  await vi.advanceTimersByTimeAsync(30_000)
  expect([operations, state.socketMsg]).toMatchObject([
    [],
    { op: 'presentationupdated', datacompleted: true },
  ])
})

it('knows the slides of a document that is opened again and was edited in between', async () => {
  // si counts from 1, so the lesson stopped at the third slide, c, whose id is s2.
  dispatch('setLesson', { lessonId: 1, records: { 7: { si: 3, sid: 's2' } } })
  const first = await open([...'abcd'])
  first.parse()
  await vi.advanceTimersByTimeAsync(30_000)
  first.sync.stop()
  dispatch('setPresentation', null)

  const earlier = [state.presentationMap['7'] as Presentation]
  // b is gone, X is new and d has moved. Three slides are kept, and 2 * 3 >= min(4, 4), so
  // isSameDocument takes it for the earlier one.
  const { parse, onResumed } = await open([...'daXc'], earlier)
  parse(0, 2)
  await vi.advanceTimersByTimeAsync(30_000)
  // Two slides have no id yet, so the comparison waits and nothing is created or sent.
  expect([operations, state.presentation]).toEqual([[], null])
  parse(2)
  await vi.advanceTimersByTimeAsync(30_000)
  expect(operations).toMatchObject([
    { op: 'delete', data: ['s1'] },
    { op: 'add', prevId: 's0' },
    { op: 'sequence' },
  ])
  expect(state.presentation).toMatchObject({
    id: '7',
    slides: [{ id: 's3' }, { id: 's0' }, { WPSSlideId: 'X' }, { id: 's2' }],
  })
  // The place follows the slide's id: c is now at index 3, while the recorded si would point at X.
  expect(onResumed).toHaveBeenCalledWith(3)

  const creations = () => vi.mocked(callService).mock.calls.filter(([, , body]) => 'title' in (body ?? {}))
  const before = creations().length
  // Title and ids match but the texts don't, so no slide counts as kept, and 0 >= min(4, 3) fails.
  // The document gets a presentation of its own.
  const other = await open([...'abc'], earlier)
  other.parse(0, 3, '另一份同名、同号的文档')
  await vi.advanceTimersByTimeAsync(30_000)
  expect(creations()).toHaveLength(before + 1)
  expect(operations).toHaveLength(3)
})

it('goes on beside a slide that was deleted before a restart, with its open question', async () => {
  // The question was opened on b, which the document no longer has. Its problem is expected on s2,
  // the slide that has taken b's place.
  const openProblems = { s1: { presentation: '9', index: 1, id: 's1', problem: {} } }
  dispatch('setLesson', { lessonId: 1, records: { 9: { si: 2, sid: 's1' } }, openProblems })
  dispatch('setUnlockproblem', ['s1'])
  // Just the fields that useDocument keeps in the lesson's documents for a restart.
  const slides = [...'abc'].map((WPSSlideId, n) => ({ id: `s${n}`, WPSSlideId, text: '' }))
  const { parse, onResumed } = await open(['a', 'c'], [{ id: '9', slides }])
  parse()
  await vi.advanceTimersByTimeAsync(30_000)
  expect(state.presentation?.slides).toMatchObject([{ id: 's0' }, { id: 's2', problem: { problemId: 's1' } }])
  expect(onResumed).toHaveBeenCalledWith(1)
})

it('lets a long document start after five seconds, and asks for its pictures in tens as they are parsed', async () => {
  // Long enough to make create() set the start timer instead of allowing the start at once.
  const { sync, post, parse } = await open(Array.from({ length: 31 }, (_, n) => `w${n}`))
  await vi.advanceTimersByTimeAsync(4999)
  expect(state.lessonStatus).toBe(LessonAllStatus.waiting)
  await vi.advanceTimersByTimeAsync(1)
  expect(state.lessonStatus).toBe(LessonAllStatus.canStartLesson)

  // Slide 0 has its picture already, so 1 and 2 are asked for. When these come, no other slide is
  // parsed, and the next request has to wait for parse(3).
  parse(0, 3)
  sync.handle({ op: 'uploadslides', data: [1, 2].map(index => ({ index, cover: 'key' })) })
  parse(3)
  await vi.advanceTimersByTimeAsync(30_000)
  const asked = post.mock.calls.map(([{ slides }]) =>
    (slides as { index: number }[]).map(({ index }) => index),
  )
  expect(asked).toEqual([
    [1, 2],
    [3, 4, 5, 6, 7, 8, 9, 10, 11, 12],
  ])
})

it('asks again for pictures that got lost, and leaves a slow line alone', async () => {
  const { sync, post, parse } = await open([...'abcdefghijklmnop'])
  const asked = () => post.mock.calls.map(([{ slides }]) => slides.map(({ index }: Slide) => index).join())
  const come = (...indexes: number[]) =>
    sync.handle({ op: 'uploadslides', data: indexes.map(index => ({ index, cover: 'key' })) })
  const [first, second] = [
    [1, 2, 3, 4, 5, 6, 7, 8, 9, 10],
    [11, 12, 13, 14, 15],
  ]
  parse()
  // No picture comes in this time. The first ten stay overdue, and later requests shrink to one
  // picture each, 11 and then 12.
  await vi.advanceTimersByTimeAsync(130_000)
  expect(asked()).toEqual([`${first}`, '11', '12'])
  // The first batch was only slow.
  come(...first)
  await vi.advanceTimersByTimeAsync(1000)
  expect(asked().slice(3)).toEqual(['13,14,15'])
  // What was asked for before these has failed.
  come(13, 14, 15)
  // 13 to 15 were asked for after 11 and 12 but came first, so those two count as lost and are
  // requested together.
  await vi.advanceTimersByTimeAsync(1000)
  expect(asked().slice(4)).toEqual(['11,12'])
  come(...second)
  await vi.advanceTimersByTimeAsync(100_000)
  // All pictures are there, so the long wait adds no sixth request.
  expect(asked()).toHaveLength(5)
})
