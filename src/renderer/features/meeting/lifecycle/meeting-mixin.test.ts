// @vitest-environment jsdom
import { callService } from '@/renderer/common/call-service'
import { MeetingMode } from '@/shared/constants'
import { connectStore, useStore } from '@/store'
import { inMemoryPage } from '@/store/in-memory'
import { createMasterStore } from '@/store/master'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { effectScope } from 'vue'
import { useCdnRelay } from './cdn-relay'
import { meetingMixin } from './meeting-mixin'

const { confirm } = vi.hoisted(() => ({ confirm: vi.fn() }))
vi.mock('@/renderer/common/bridge', () => ({ bridge: { send() {} } }))
vi.mock('@/renderer/common/call-service')
vi.mock('@/renderer/ui/i18n', () => ({ useI18n: () => ({ t: (key: string) => key }) }))
vi.mock('@/renderer/ui/use-toast', () => ({ useToast: () => () => {} }))
vi.mock('@/renderer/ui/use-lumo-confirm', () => ({ useOwnConfirm: () => confirm }))
vi.mock('../engine/trtc-engine', () => ({ trtcEngine: {} }))

// One store serves the whole file. Apart from the speakers, which beforeEach empties, what a test
// dispatches stays for the next one.
await connectStore(inMemoryPage(createMasterStore()).bridge)
const { state, dispatch } = useStore()
const service = vi.mocked(callService as (method: string, address: string, body?: object) => Promise<object>)
const lastWord = (address: string) => address.split('/').at(-1)!
const calls = () => service.mock.calls.map(([, address]) => lastWord(address))
const unreachable = { ok: false, isNetworkError: true }
const me = { uid: 1, name: 'me' }
let replies: Record<string, object>
let scope = effectScope()

beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(console, 'error').mockImplementation(() => {})
  scope = effectScope()
  replies = {}
  // The reply is looked up at the time of the call, so a test may fill replies after this. An
  // address without an entry succeeds with no data.
  service
    .mockReset()
    .mockImplementation(async (_method, address) => replies[lastWord(address)] ?? { ok: true })
  dispatch('setSpeakers', [])
})
afterEach(() => {
  scope.stop()
  vi.useRealTimers()
})

it('reports every 10 s with one timer over a rejoin, and a last time before it leaves', async () => {
  const meeting = scope.run(meetingMixin)!
  await meeting.joinedMeeting(me)
  // A second join without leaving, as after a reconnect, must not add a second timer.
  await meeting.joinedMeeting(me)
  // Reports fall due at 10 s and 20 s; leaving at 24 s sends the remaining 4 s, hence the
  // intervals 10, 10 and 4. The minute after that would reveal a timer still running.
  await vi.advanceTimersByTimeAsync(24_000)
  await meeting.leavedChanel()
  await vi.advanceTimersByTimeAsync(60_000)
  const reports = service.mock.calls.filter(([, address]) => lastWord(address) === 'report')
  expect(reports.map(([, , body]) => body)).toMatchObject([10, 10, 4].map(interval => ({ interval })))
  expect(calls().slice(-2)).toEqual(['report', 'leave'])
})

it('goes on reporting after a report has failed', async () => {
  replies['report'] = unreachable
  await scope.run(meetingMixin)!.joinedMeeting(me)
  await vi.advanceTimersByTimeAsync(60_000)
  expect(calls().filter(call => call === 'report')).toHaveLength(6)
})

it('leaves after a slow join, whose reply then starts nothing', async () => {
  replies['join'] = new Promise(resolve => setTimeout(resolve, 2000, { ok: true }))
  const meeting = scope.run(meetingMixin)!
  void meeting.joinedMeeting(me)
  void meeting.leavedChanel()
  await vi.advanceTimersByTimeAsync(1000)
  // At 1 s the leave request is still waiting for the reply to the join. When that arrives at 2 s,
  // isInRoom is already false, so neither a report nor the list of speakers is requested.
  expect(calls()).toEqual(['join'])
  await vi.advanceTimersByTimeAsync(60_000)
  expect(calls()).toEqual(['join', 'leave'])
})

it('gives a device change a second to find its participant', async () => {
  const meeting = scope.run(meetingMixin)!
  // Neither is listed, so both changes are put off by 1000 ms. Participant 1 joins before then and
  // gets the video; 2 joins just after, and its change, looked up once more and not again, is
  // lost.
  for (const id of [1, 2]) meeting.updateMeetingStatus({ id, type: 'video', value: true })
  meeting.joinUser({ uid: 1 }, 'SDK')
  await vi.advanceTimersByTimeAsync(1000)
  meeting.joinUser({ uid: 2 }, 'SDK')
  await vi.advanceTimersByTimeAsync(5000)
  expect(state.speakers).toMatchObject([{ video: true }, { video: false }])
})

// An unreachable service is asked again until a dialog comes up, a refusal is final, and ending
// the relay at 4 s stops the retries after two requests.
it.for([
  { name: 'is unreachable', reply: unreachable, endsAfter: 60_000, requests: 11, dialogs: 1 },
  { name: 'refuses', reply: { ok: false }, endsAfter: 60_000, requests: 1, dialogs: 0 },
  {
    name: 'is unreachable until the meeting ends',
    reply: unreachable,
    endsAfter: 4000,
    requests: 2,
    dialogs: 0,
  },
])('asks $requests times for the relay’s address if the service $name', async row => {
  confirm.mockClear()
  replies['create-rtmp'] = row.reply
  const relay = scope.run(useCdnRelay)!
  relay.startRelay()
  await vi.advanceTimersByTimeAsync(row.endsAfter)
  await relay.endPushCDN()
  await vi.advanceTimersByTimeAsync(60_000)
  expect([calls().length, confirm.mock.calls.length]).toEqual([row.requests, row.dialogs])
})

it('leaves the floating layout when the chosen share does not start', async () => {
  scope.run(meetingMixin)
  dispatch('setMeetingLayout', MeetingMode.ACTIVE)
  dispatch('changeMeeting', { screen: 1 })
  await vi.advanceTimersByTimeAsync(0)
  expect(state.meetingLayout).toBe(MeetingMode.ACTIVE)
  // With screen back at 0 and localSharing not set, the watcher resets the layout; the nonzero
  // screen above left it alone. Advancing by 0 ms lets Vue run the queued watcher.
  dispatch('changeMeeting', { screen: 0 })
  await vi.advanceTimersByTimeAsync(0)
  expect(state.meetingLayout).toBe(MeetingMode.DEFAULT)
})
