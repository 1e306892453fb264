// @vitest-environment jsdom
import { connectStore, useStore } from '@/store'
import { inMemoryPage } from '@/store/in-memory'
import { createMasterStore } from '@/store/master'
import { mount } from '@vue/test-utils'
import { expect, it, vi } from 'vitest'
import MeetingRoom from './meeting-room.vue'

/**
 * Hoisted with the `vi.mock` calls below, whose factories read it. `hooks` starts empty and is
 * filled when the mounted component calls the mocked `useMeetingRoom`.
 */
const room = vi.hoisted(() => ({
  hooks: {} as { onLost: () => void },
  startEngine: vi.fn(),
  stopEngine: vi.fn(),
  leavedChanel: vi.fn(),
}))
vi.mock('@/renderer/common/bridge', () => ({ bridge: {} }))
vi.mock('@/renderer/features/lesson/lesson-session', () => ({
  useLessonSession: () => ({ onMessages() {} }),
}))
vi.mock('../common/on-air', () => ({ useOnAir: () => ({ onEnd() {} }) }))
vi.mock('@/renderer/features/meeting/lifecycle/meeting-calls', () => ({
  getMeeting: async () => ({ provider: 2 }),
  getDeviceStatus: async () => undefined,
}))
vi.mock('@/renderer/features/meeting/lifecycle/cdn-relay', () => ({
  useCdnRelay: () => ({ startRelay() {}, async endPushCDN() {} }),
}))
vi.mock('@/renderer/features/meeting/lifecycle/use-meeting-room', () => ({
  // `Object.assign` returns `room` itself, so the component works with the spies while the test
  // holds the hooks that the component passed in, and can report a loss through `onLost`.
  useMeetingRoom: (hooks: typeof room.hooks) => Object.assign(room, { hooks }),
}))
vi.mock('./meeting.vue', () => ({ default: { render: () => null } }))
await connectStore(inMemoryPage(createMasterStore()).bridge)
const { dispatch } = useStore()

it('returns to a room that it has lost, until the teacher leaves', async () => {
  vi.useFakeTimers()
  const page = mount(MeetingRoom)
  // Counts the engine starts in the minute of fake time after a step. The mock is cleared first,
  // so starts from earlier steps don't count.
  const startsAfter = async (step: () => void) => {
    room.startEngine.mockClear()
    step()
    await vi.advanceTimersByTimeAsync(60_000)
    return room.startEngine.mock.calls.length
  }
  expect(await startsAfter(() => {})).toBe(1)
  expect(await startsAfter(() => room.hooks.onLost())).toBe(1)
  expect(await startsAfter(() => room.hooks.onLost())).toBe(1)

  // At once when there is a microphone, without which a room may not be entered.
  room.startEngine.mockClear()
  // The loss comes while there is no microphone. One second after the microphone is back, exactly
  // one start must have happened.
  dispatch('changeMeeting', { canEnableMic: false })
  room.hooks.onLost()
  await vi.advanceTimersByTimeAsync(1000)
  dispatch('changeMeeting', { canEnableMic: true })
  await vi.advanceTimersByTimeAsync(1000)
  expect(room.startEngine).toHaveBeenCalledOnce()
  // Nothing may be left waiting from the loss: a leftover retry would enter the room a second time
  // within this minute.
  expect(await startsAfter(() => {})).toBe(0)

  // The page goes while a return is pending, so unmounting has to cancel it.
  room.hooks.onLost()
  expect(await startsAfter(() => page.unmount())).toBe(0)
})
