// @vitest-environment jsdom
import { LessonAllStatus, MeetingMode, ShareType } from '@/shared/constants'
import type { Speaker } from '@/shared/records/meeting'
import { closeTopmost, hasOpenLayer } from '@/renderer/ui/use-escape'
import { connectStore, useStore } from '@/store'
import { inMemoryPage } from '@/store/in-memory'
import { createMasterStore } from '@/store/master'
import { enableAutoUnmount, mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { sfuClient } from '../sfu/sfu-client'
import type { SfuRoomClient } from '../sfu/sfu-room-client'
import { ownShareSource } from '../share-source'
import { foldedLayout } from './layout-choice'
import MeetingLayouts from './meeting-layouts.vue'

// `vi.mock` is hoisted above the imports, so the modules under test load with an empty bridge. The
// store gets its own in-memory one below.
vi.mock('@/renderer/common/bridge', () => ({ bridge: {} }))
await connectStore(inMemoryPage(createMasterStore()).bridge)
const { dispatch } = useStore()
enableAutoUnmount(afterEach)

/** The consumers whose video is being received. */
const held = new Set<string>()
/**
 * Even 0 ms is useful: the async advance also lets pending promises run, and with them Vue's next
 * render.
 */
const settle = (milliseconds = 0) => vi.advanceTimersByTimeAsync(milliseconds)

/** The first one is the teacher, and the local user. */
const speakers = (count: number): Speaker[] =>
  Array.from({ length: count }, (_, index) => ({
    id: index + 1,
    uid: index + 1,
    name: `${index + 1}`,
    role: index ? 'student' : 'lecturer',
    audio: true,
    video: true,
    active: false,
    audioConsumer: { id: `a${index + 1}` },
    videoConsumer: { id: `v${index + 1}` },
  }))

/**
 * Fills the store before mounting, so the first render already has its layout, speakers and share.
 * `names` queries the DOM anew on each call and so shows the state after the latest `settle`.
 */
async function show(layout: MeetingMode, count: number, otherscreen = false) {
  dispatch('setMeetingLayout', layout)
  dispatch('setSpeakers', speakers(count))
  dispatch('setActiveSpeakers', speakers(count))
  dispatch('changeMeeting', { otherscreen })
  await settle()
  const view = mount(MeetingLayouts)
  const names = (within = '') =>
    view.findAll(`${within} .meeting-tile figcaption`).map(name => Number(name.text()))
  return { view, names }
}

beforeEach(() => {
  vi.useFakeTimers()
  // jsdom has no `setSinkId`, so choosing an output for an audio element would throw without this
  // stub.
  HTMLMediaElement.prototype.setSinkId = () => Promise.resolve()
  dispatch('setMeetingSDK', 'local')
  dispatch('setLocal', 1)
  dispatch('setLocalSharing', false)
  sfuClient.value = {
    getProducer: () => ({}),
    getConsumers: () => ({ get: (id: string) => ({ id }) }),
    // `add` returns the set, which is truthy, so the expression yields the release function.
    // `held` thus lists the consumers in the order they were taken.
    holdVideo: (id: string) => held.add(id) && (() => held.delete(id)),
  } as unknown as SfuRoomClient
})
afterEach(() => vi.useRealTimers())

it('receives the cameras of the shown page only, and plays every other voice once', async () => {
  const { view, names } = await show(MeetingMode.JIUGONGGE, 11)
  // Page one has speakers 1 to 9. The first is the local user, whose own camera is not received,
  // which leaves v2 to v9.
  await settle(300)
  expect([...held]).toEqual(['v2', 'v3', 'v4', 'v5', 'v6', 'v7', 'v8', 'v9'])

  await view.get('.next').trigger('click')
  expect(names()).toEqual([])
  // The cells stay empty for 500 ms after the click; the rest is the 300 ms that the first page
  // was given as well. Voices do not depend on the page, so all ten others keep their audio
  // element.
  await settle(800)
  expect([...held]).toEqual(['v10', 'v11'])
  expect(view.findAll('audio').map(audio => audio.attributes('id'))).toEqual(
    [2, 3, 4, 5, 6, 7, 8, 9, 10, 11].map(id => `audio-${id}`),
  )

  // After a reconnect the camera is still on, but has a new consumer.
  dispatch('setSpeakers', [...speakers(9), { ...speakers(10)[9]!, videoConsumer: { id: 'again' } }])
  // Ten speakers remain, so page two still exists and shows number 10 alone. v11 must be released
  // because its speaker is gone, and v10 because the same speaker now has another consumer.
  await settle(300)
  expect([...held]).toEqual(['again'])
})

it('gives a shared screen a cell of every page, and steps back when pages go', async () => {
  // The share takes one of nine cells, so 17 speakers make pages of 8, 8 and 1. The third click
  // asks for page 4 of 3 and must change nothing.
  const { view, names } = await show(MeetingMode.JIUGONGGE, 17, true)
  expect(names()).toHaveLength(8)
  for (let click = 0; click < 3; click++) await view.get('.next').trigger('click')
  await settle(500)
  expect([names(), view.get('.prev').text()]).toEqual([[17], '3/3'])
  expect(view.find('#J_screenshare').exists()).toBe(true)

  // Three speakers fit on one page, so page 3 falls back to page 1. This is no page change by the
  // user: the cells do not go empty, and no 500 ms wait is needed.
  dispatch('setSpeakers', speakers(3))
  await settle()
  expect(names()).toEqual([1, 2, 3])
})

// The limit counts the main speaker: 1 and 8 without a share. With one, the main area has no
// speaker, and all nine move to the column.
it.for([
  { otherscreen: false, main: [1], column: [2, 3, 4, 5, 6, 7, 8, 9] },
  { otherscreen: true, main: [], column: [1, 2, 3, 4, 5, 6, 7, 8, 9] },
])('shows nine speakers at most, with a share: $otherscreen', async ({ otherscreen, main, column }) => {
  const { names } = await show(MeetingMode.SPEAKER, 12, otherscreen)
  expect([names('.main'), names('.column')]).toEqual([main, column])
})

it('goes back to the slides by Escape before their show ends', async () => {
  await show(MeetingMode.JIUGONGGE, 2)
  closeTopmost()
  await settle()
  // With neither slides nor a share of the user's own, the resting layout is DEFAULT. The second
  // value checks that no layer stays behind to catch the next Escape.
  expect([useStore().state.meetingLayout, hasOpenLayer.value]).toEqual([MeetingMode.DEFAULT, false])
})

it.for([
  { type: ShareType.DISPLAY, folds: true },
  { type: ShareType.WINDOW, folds: false },
])('the floating bar folds for a share of type $type: $folds', async ({ type, folds }) => {
  const { view, names } = await show(MeetingMode.ACTIVE, 7)
  expect(names()).toEqual([1, 2, 3, 4, 5])
  // Set before `setLocalSharing`, so that the type is known when the sharing state changes.
  ownShareSource.value = { uid: 1, sharename: '', type }
  dispatch('setLocalSharing', true)
  await settle(2000)
  // The open bar has tiles for five speakers, so a text naming all seven can only come from the
  // folded one.
  expect(view.text().includes('1,2,3,4,5,6,7')).toBe(folds)
})

it.for([
  [{}, MeetingMode.DEFAULT],
  [{ visibleAddin: true }, MeetingMode.ACTIVE],
  [{ visibleLesson: true }, MeetingMode.ACTIVE],
  [{ localSharing: true }, MeetingMode.ACTIVE],
  [
    { visibleLesson: true, lessonStatus: LessonAllStatus.canStartLesson, localSharing: true },
    MeetingMode.DEFAULT,
  ],
] as const)('goes back from %o to layout %i', ([view, layout]) => {
  // `view` is spread last, so a case can replace the lesson's status too. The final case shows the
  // precedence: a visible lesson that can start decides before `localSharing` is looked at, giving
  // DEFAULT.
  const idle = { visibleAddin: false, visibleLesson: false, localSharing: false }
  expect(foldedLayout({ ...idle, lessonStatus: LessonAllStatus.lessoning, ...view })).toBe(layout)
})
