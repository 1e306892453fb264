// @vitest-environment jsdom
import { RecordMode, TranscodingStatus } from '@/shared/director-constants'
import type { RecordingOutcome } from '@/shared/records/director'
import { connectStore, useStore } from '@/store'
import { inMemoryPage } from '@/store/in-memory'
import { createMasterStore } from '@/store/master'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { effectScope, type EffectScope } from 'vue'
import { useDirectorEnd } from './use-director-end'
import { useRecordControls } from './use-record-controls'

/**
 * Channels and service paths share one list, so a test can check their order against each other.
 * `vi.hoisted` is needed because the `vi.mock` factories run before the module's own constants
 * exist.
 */
const sent = vi.hoisted((): string[] => [])
/** What the lesson window has recorded. */
const recorded = vi.hoisted(() => ({ answer: (_outcome: RecordingOutcome) => {} }))
/**
 * Copied into each reply at the time of the call, so a test can change `ok` midway. `beforeEach`
 * leaves it alone, so a test that changes it has to set it back.
 */
const service = vi.hoisted(() => ({ ok: true }))
vi.mock('@/renderer/common/bridge', () => ({
  bridge: {
    send: (channel: string) => sent.push(channel),
    // The promise stays pending until the test calls `recorded.answer`, which settles only the
    // latest `invoke`.
    invoke: (channel: string) => (sent.push(channel), new Promise(resolve => (recorded.answer = resolve))),
    on: () => () => {},
  },
}))
vi.mock('@/renderer/common/call-service', () => ({
  callService: (_method: string, path: string) => (sent.push(path), Promise.resolve({ ...service })),
}))
vi.mock('@/renderer/ui/use-question', () => ({
  // Confirms every question at once, except the one about an incompletely written recording: there
  // the teacher stays.
  useQuestion: () => (text: string, confirm: () => void) => text.includes('未能完整写入') || confirm(),
}))

const answers = vi.hoisted((): Record<string, () => void> => ({}))
vi.mock('@/renderer/ui/use-lumo-confirm', () => ({
  // Keeps the handlers instead of calling them, so the test chooses the answer and its moment.
  useOwnConfirm: () => (options: typeof answers) => Object.assign(answers, options),
}))

await connectStore(inMemoryPage(createMasterStore()).bridge)
const { dispatch } = useStore()
/**
 * The async variant also runs pending promise callbacks, so `seconds(0)` lets answers and watchers
 * settle without moving the clock.
 */
const seconds = (count: number) => vi.advanceTimersByTimeAsync(count * 1000)

let scope: EffectScope
/**
 * The store is shared by all tests, so the mode and the source are set again before the
 * composables read them.
 */
async function station(mode: number = RecordMode.RECORD) {
  dispatch('director/setSetting', { mode })
  dispatch('director/setRecordSourceActive', false)
  await seconds(0)
  return scope.run(() => {
    const recording = useRecordControls('L1')
    return { ...recording, ...useDirectorEnd(7, recording) }
  })!
}

beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(console, 'error').mockImplementation(() => {})
  scope = effectScope()
  // A kept `isRecording` would make the next station start counting as if its page had crashed.
  sessionStorage.clear()
  sent.length = 0
})
afterEach(() => {
  scope.stop()
  vi.useRealTimers()
})

it('counts only while the lesson window captures, after a grace period that a resume does not get', async () => {
  const page = await station()
  const shown = () => [page.duringTimeCount.value, page.showRecordErr.value]
  page.startRecording()
  await seconds(5)
  // The count starts at 1 and each tick compares it with the grace of 5 before adding: the fifth
  // tick still sees 5 and makes it 6, the sixth sees 6 and holds.
  expect(shown()).toEqual([6, false])
  await seconds(3)
  expect(shown()).toEqual([6, true])
  dispatch('director/setRecordSourceActive', true)
  await seconds(2)
  expect(shown()).toEqual([8, false])

  void page.stopRecording()
  page.startRecording()
  page.pauseRecording()
  await seconds(4)
  expect(shown()).toEqual([1, false])
  dispatch('director/setRecordSourceActive', false)
  page.resumeRecording()
  await seconds(1)
  // A resume passes no grace, so the default of -1 is already exceeded by a count of 1 and the
  // first tick reports the error.
  expect(shown()).toEqual([1, true])
})

it('goes on with a running recording after the page has crashed and is loaded again', async () => {
  const before = await station()
  before.startRecording()
  dispatch('director/setRecordSourceActive', true)
  await seconds(10)
  // Stopping the scope ends the old interval but leaves the session storage, from which the second
  // station goes on: 1 + 10 + 2 = 13.
  scope.stop()
  scope = effectScope()
  const page = scope.run(() => useRecordControls('L1'))!
  await seconds(2)
  expect([page.isRecording.value, page.duringTimeCount.value]).toEqual([true, 13])
  void page.stopRecording()
  recorded.answer('saved')
  await seconds(0)
  expect(page.visibleTranscodingTips.value).toBe(true)
})

it.each([TranscodingStatus.SUCCEEDED, TranscodingStatus.FAIL])(
  'shows the transcoding notice until the status is %i',
  async status => {
    const page = await station()
    page.startRecording()
    void page.stopRecording()
    recorded.answer('saved')
    dispatch('director/setSetting', { transcoding: { status: TranscodingStatus.TRANSCODING, path: 'a.mp4' } })
    await seconds(0)
    expect(page.visibleTranscodingTips.value).toBe(true)
    dispatch('director/setSetting', { transcoding: { status, path: 'a.mp4' } })
    await seconds(0)
    expect(page.visibleTranscodingTips.value).toBe(false)
  },
)

it.each<{ name: string; mode?: number; outcome: RecordingOutcome; notice: boolean }>([
  { name: 'a recording', outcome: 'saved', notice: true },
  { name: 'a recording of nothing', outcome: 'nothing recorded', notice: false },
  { name: 'a push', mode: RecordMode.LIVE, outcome: 'saved', notice: false },
])('closes once after $name', async ({ mode, outcome, notice }) => {
  const page = await station(mode)
  page.startRecording()
  // Drops the start command, so that the list compared below holds the closing sequence alone.
  sent.length = 0
  page.handleEndDirector()
  page.handleEndDirector()
  recorded.answer(outcome)
  // `isRecording` stays set while closing, so the window waits 5 seconds even though the outcome
  // is already known: still open at 4.9, closed by 5.9.
  await seconds(4.9)
  expect(page.visibleTranscodingTips.value).toBe(notice)
  expect(sent).not.toContain('close-director')
  await seconds(1)
  expect(sent).toEqual(['end-record-lesson', expect.stringContaining('/caster/end'), 'close-director'])
  expect(page.visibleTranscodingTips.value).toBe(false)
})

it('waits for the end of a recording, and stays with the rest if the disk has no room for it', async () => {
  const page = await station()
  page.startRecording()
  page.handleEndDirector()
  // Past both the closing delay and the overlay's timeout of 5 seconds, but short of the 30
  // seconds after which the close no longer waits for an outcome.
  await seconds(8)
  expect(page.visibleLoading.value).toBe(true)
  expect(sent).not.toContain('close-director')
  recorded.answer('not saved')
  await seconds(0)
  expect([page.isRecording.value, page.visibleLoading.value]).toEqual([false, false])
  expect(sent).not.toContain('close-director')

  // The lesson has already ended and `isRecording` is now false, so this second attempt calls no
  // service, skips the 5 seconds and shows no notice.
  page.handleEndDirector()
  recorded.answer('saved')
  await seconds(0)
  expect(page.visibleTranscodingTips.value).toBe(false)
  expect(sent).toContain('close-director')
})

it('stays while the service has not ended the lesson, unless the teacher closes it all the same', async () => {
  const page = await station()
  service.ok = false
  const ends = () => sent.filter(path => path.includes('/caster/end')).length
  page.handleEndDirector()
  recorded.answer('nothing recorded')
  await seconds(2)
  // One round makes two attempts a second apart and then asks. Confirming runs another round,
  // hence 4; cancelling settles the wait although the service still refuses.
  expect([ends(), sent.includes('close-director')]).toEqual([2, false])
  answers['confirm']!()
  await seconds(2)
  expect([ends(), sent.includes('close-director')]).toEqual([4, false])
  answers['cancel']!()
  await seconds(0)
  expect(sent).toContain('close-director')
  service.ok = true
})
