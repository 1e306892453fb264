// @vitest-environment jsdom
import type { Bridge } from '@/shared/channels'
import type { DirectorProgram, DirectorSlide } from '@/shared/records/director'
import type { Id } from '@/shared/records/id'
import { connectStore } from '@/store'
import { directorState } from '@/store/modules/director'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { effectScope, type EffectScope } from 'vue'
import { useSchemeSaver } from './scheme-saver'
import { useSlideList } from './slide-list'
import { useWorkingSlides } from './working-slides'

type Body = DirectorProgram & { updateType?: string; slide: DirectorSlide; slideIds: Id[] }

/** One scheme's slides on the service, and the calls that reached it. */
const service = vi.hoisted(() => ({
  slides: [] as DirectorSlide[],
  calls: [] as (Body & { path: string })[],
  nextId: 100,
  isDown: false,
  failure: {},
}))

// vi.mock is lifted above the imports, and `service` already exists by then because it comes from
// vi.hoisted.
vi.mock('@/renderer/common/call-service', () => ({
  async callService(_method: string, address: string, fields: object) {
    const path = address.split('/').at(-1)!
    // The JSON round trip records the call as it was sent: later edits in the store do not reach
    // it, and undefined ids drop out.
    const body = JSON.parse(JSON.stringify(fields)) as Body
    service.calls.push({ ...body, path })
    // The call is on record at once but takes effect after 50 ms, so a test can look in between,
    // and `isDown` counts at the time of the answer.
    await new Promise(done => setTimeout(done, 50))
    if (service.isDown) return service.failure
    const isKnown = ({ id }: DirectorSlide) => service.slides.some(slide => slide.id === id)
    // A full save replaces the whole list: slides missing from it are gone, and one whose id is
    // unknown here gets the next id. A save without updateType is only recorded.
    if (body.updateType)
      service.slides = body.slides.map(s => (isKnown(s) ? s : { ...s, id: service.nextId++ }))
    if (body.slideIds) service.slides = service.slides.filter(({ id }) => !body.slideIds.includes(id!))
    if (body.slide) service.slides.splice(body.slide.index - 1, 0, { ...body.slide, id: service.nextId++ })
    return { ok: true, data: { slides: service.slides, slideId: service.nextId - 1 } }
  },
}))

/** The main process, which relays shared changes only when told to. */
const inFlight: unknown[] = []
let deliver: (notice: unknown) => void
const relay = () => inFlight.splice(0).forEach(deliver)
/**
 * The join is answered at once, so that the awaited store gets its state; other mutations wait in
 * `inFlight` until relay() hands them back.
 */
const { state, dispatch } = await connectStore({
  on: (_: string, listener: typeof deliver) => (deliver = listener),
  send: (channel: string, mutation: unknown) =>
    channel === 'store-join' ? deliver({ state: { director: directorState() } }) : inFlight.push(mutation),
} as unknown as Bridge)

const scopes: EffectScope[] = []
const onFailed = vi.fn()
const showFailure = vi.fn()

function openScheme(ids: (Id | undefined)[], liveCasterId = 1) {
  const list = ids.map((id, at): DirectorSlide => {
    const text = { id: 'text', type: 'text', left: 0, top: 0, width: 9, height: 9, content: '' } as const
    return { id, index: at + 1, title: 'ABCDE'.charAt(at), shapes: [text] }
  })
  // Slides without an id are left out, as the service does not know them yet, and the clone keeps
  // its list apart from the editor's objects.
  service.slides = structuredClone(list.filter(({ id }) => id))
  const program = { liveCasterId, slides: list } as DirectorProgram
  // Stopping this scope runs the saver's onScopeDispose, as leaving the editor does, and so sends
  // the last save.
  const scope = effectScope()
  scopes.push(scope)
  return scope.run(() => {
    const slides = useWorkingSlides()
    const saver = useSchemeSaver(slides, { onSaved() {}, onFailed })
    saver.load(program)
    slides.load(list)
    dispatch('director/setProgram', program)
    return {
      ...slides,
      ...saver,
      ...useSlideList(slides, saver, { addSnapshot() {}, showFailure }),
      leave: () => scope.stop(),
    }
  })!
}

const type = (content: string) => dispatch('director/updateShape', { id: 'text', props: { content } })
const pass = (milliseconds: number) => vi.advanceTimersByTimeAsync(milliseconds)
/**
 * Gives '1:A#1 edit 10' for index 1, title A, id 1 and the content ' edit 10', whose leading space
 * the test types itself.
 */
const summary = (slides: readonly DirectorSlide[]) =>
  slides.map(({ id, index, title, shapes }) => `${index}:${title}#${id}${shapes[0]!.content}`)

beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(console, 'error').mockImplementation(() => {})
  Object.assign(service, { calls: [], nextId: 100, isDown: false, failure: { reason: 'refused' } })
  onFailed.mockClear()
})
// Stopping the scopes may send last saves, and a later opening queues behind those, so they have
// to finish while the fake timers still run.
afterEach(async () => {
  scopes.splice(0).forEach(scope => scope.stop())
  await vi.runAllTimersAsync()
  vi.useRealTimers()
})

it('saves ten edits once, with every slide, 10 s after the last', async () => {
  const editor = openScheme([1, 2])
  for (let edit = 1; edit <= 10; edit++) {
    await pass(9000)
    type(` edit ${edit}`)
  }
  await pass(5000)
  editor.selectSlide(1)
  // With the 5000 ms before, this makes 9999 ms since the last edit, 1 ms short of the autosave.
  await pass(4999)
  expect(service.calls).toEqual([])

  await pass(60_000)
  expect(service.calls).toMatchObject([{ path: 'update', updateType: 'all' }])
  expect(summary(service.slides)).toEqual(['1:A#1 edit 10', '2:B#2'])
})

it('keeps what is typed between a deletion and its echo, and lowers the position', async () => {
  const editor = openScheme([1, 2, 3])
  // Positions count from 0, so this is C, the slide about to be deleted. The position has to drop
  // to 1, or it would point past the end.
  editor.selectSlide(2)
  void editor.deleteSlide({ id: 3, index: 3 })
  await pass(50)
  type(' typed')
  relay()

  expect(summary(state.director.slides)).toEqual(['1:A#1', '2:B#2 typed'])
  expect(summary([state.director.currSlide!])).toEqual(['2:B#2 typed'])
})

it('posts an unsaved edit on leaving, under its own scheme, also after a failed save', async () => {
  const first = openScheme([1], 7)
  type(' first')
  service.isDown = true
  // The autosave goes out at 10 s and is refused, which is not retried. The edit stays unsaved, so
  // leaving posts it a second time, while the second scheme has no edit to post.
  await pass(20_000)
  service.isDown = false

  first.leave()
  const second = openScheme([2], 8)
  relay()
  await pass(20_000)
  second.leave()
  await pass(20_000)

  expect(service.calls.map(call => [call.liveCasterId, ...summary(call.slides)])).toEqual([
    [7, '1:A#1 first'],
    [7, '1:A#1 first'],
  ])
  expect(summary(state.director.slides)).toEqual(['1:A#2'])
})

it('saves a scheme that is open again only after the last save of its earlier opening', async () => {
  const first = openScheme([1])
  type(' first')
  first.leave()
  const second = openScheme([1])
  void second.saveNow()
  // The first save gets its answer at 50 ms, so at 40 ms the second one must still be waiting.
  await pass(40)
  expect(service.calls).toHaveLength(1)
  await pass(1000)
  expect(service.calls).toHaveLength(2)
})

it.for([
  { failure: { reason: 'timeout', isNetworkError: true }, reports: [[true]], saved: '1:A#1 typed' },
  { failure: { reason: 'refused', isNetworkError: false }, reports: [[false]], saved: '1:A#1' },
  { failure: { reason: 'signed-out' }, reports: [], saved: '1:A#1' },
])('reports a failed autosave once, and retries only if that may help: $failure.reason', async row => {
  openScheme([1])
  Object.assign(service, { isDown: true, failure: row.failure })
  type(' typed')
  // On a timeout, the autosaves at about 10, 20 and 30 s fail with one report between them, and
  // the one at about 40 s succeeds. The other failures end the attempts after the first.
  await pass(35_000)
  service.isDown = false
  await pass(20_000)

  expect(onFailed.mock.calls).toEqual(row.reports)
  expect(summary(service.slides)).toEqual([row.saved])
})

it('gives slides without ids theirs before it deletes one, without leaving the current slide', async () => {
  const editor = openScheme([undefined, undefined, undefined])
  const [first, second] = editor.list()
  // The slide has no id, so a full save and a fetch of the ids come first: A, B and C become 100,
  // 101 and 102, and 101 is deleted.
  void editor.deleteSlide(second!)
  await pass(1000)
  editor.editSlide(first!, slide => (slide.shapes[0]!.content = ' late'))

  expect(service.calls.map(({ path }) => path)).toEqual(['update', 'detail', 'delete-slides'])
  expect(summary(state.director.slides)).toEqual(['1:A#100 late', '2:C#102'])
  expect(editor.visit.value).toBe(0)
})

it('deletes a slide again that an undo has brought back', async () => {
  const editor = openScheme([1, 2])
  const before = editor.list()
  void editor.deleteSlide(before[1]!)
  await pass(1000)
  editor.setSlides(before)
  // The service no longer knows id 2, so the autosave gets the restored slide id 100. The second
  // deletion still names it by the old reference.
  await pass(20_000)
  expect(summary(state.director.slides)).toEqual(['1:A#1', '2:B#100'])

  void editor.deleteSlide(before[1]!)
  await pass(1000)
  expect(summary(service.slides)).toEqual(['1:A#1'])
})

it('lets no save overtake an added slide, and keeps the list when the service refuses', async () => {
  const editor = openScheme([1, 2])
  editor.duplicateSlide(0)
  void editor.saveNow()
  await pass(1000)
  expect(summary(service.slides)).toEqual(['1:A#1', '2:A#100', '3:B#2'])

  service.isDown = true
  editor.duplicateSlide(0)
  void editor.deleteSlide({ id: 2, index: 3 })
  await pass(1000)
  expect(showFailure).toHaveBeenCalledTimes(2)
  expect(summary(state.director.slides)).toEqual(['1:A#1', '2:A#100', '3:B#2'])
})

it('says again that a slide could not be deleted if the line is still down', async () => {
  const editor = openScheme([1, 2])
  Object.assign(service, { isDown: true, failure: { reason: 'network', isNetworkError: true } })
  void editor.deleteSlide({ id: 2, index: 2 })
  await pass(30_000)
  onFailed.mockClear()
  // The failed first deletion made the saver forget id 2, so this one starts with a full save. Its
  // failure is reported although retries are running, because the teacher caused it.
  void editor.deleteSlide({ id: 2, index: 2 })
  await pass(1000)
  expect(onFailed).toHaveBeenCalledOnce()
})

it.for([
  { from: 0, to: 2, order: ['1:B#2', '2:C#3', '3:A#1', '4:D#4'] },
  { from: 2, to: 0, order: ['1:C#3', '2:A#1', '3:B#2', '4:D#4'] },
])('moves slide $from onto $to and makes it current', async ({ from, to, order }) => {
  const editor = openScheme([1, 2, 3, 4])
  editor.moveSlide(from, from)
  editor.moveSlide(from, to)
  await pass(1000)

  expect(service.calls.map(call => [call.updateType, summary(call.slides)])).toEqual([[undefined, order]])
  expect(summary([state.director.currSlide!])).toEqual([order[to]])
})
