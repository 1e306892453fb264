// @vitest-environment jsdom
import { eventBus } from '@/renderer/common/event-bus'
import type { SpeechCommandKey } from '@/shared/voice-commands'
import { connectStore, useStore } from '@/store'
import { inMemoryPage } from '@/store/in-memory'
import { createMasterStore } from '@/store/master'
import { expect, it, onTestFinished, vi } from 'vitest'
import { effectScope } from 'vue'
import { useVoiceCommands } from './use-voice-commands'

/**
 * `vi.mock` is moved above the imports, so the spy that its factory refers to has to be hoisted as
 * well.
 */
const toast = vi.hoisted(() => vi.fn())
vi.mock('@/renderer/common/bridge', () => ({ bridge: {} }))
vi.mock('@/renderer/ui/use-toast', () => ({ useToast: () => toast }))
// `useVoiceCommands` calls `useStore`, so the store is connected before any case runs.
await connectStore(inMemoryPage(createMasterStore()).bridge)
// Puts the two seconds of `openedByVoice` under the control of `advanceTimersByTime`.
vi.useFakeTimers()

const say = (key: SpeechCommandKey) =>
  eventBus.emit('LESSON', { command: 'ASSISTANT_SPEECH_CTRL_COMMAND', val: { key } })

function listen() {
  const commands = { handleRollcall: vi.fn(), handleTurnDanmu: vi.fn() }
  const heard = vi.fn()
  const scope = effectScope()
  scope.run(() => useVoiceCommands(commands))
  onTestFinished(() => scope.stop())
  onTestFinished(eventBus.on('LESSON', ({ val }) => heard(val)))
  // The toast spy is shared by all cases, unlike the command spies, so earlier calls are cleared.
  toast.mockClear()
  return { ...commands, heard }
}

// The voice flag lasts 2000 ms: ready at 1500 starts the draw, at 2500 the flag has already reset.
// In the third case the flag still holds, but `canRolling` is false.
it.each([
  { after: 1500, canRolling: true, starts: true },
  { after: 2500, canRolling: true, starts: false },
  { after: 500, canRolling: false, starts: false },
])('a roll call that is opened by voice: %o', ({ after, canRolling, starts }) => {
  const { handleRollcall, heard } = listen()
  say('OpenRollCall2')
  vi.advanceTimersByTime(after)
  eventBus.emit('LESSON', { command: 'ROLL_CALL_READY', val: { canRolling } })
  expect(handleRollcall).toHaveBeenCalledOnce()
  // `heard` also receives the spoken command and the ready message, hence the search for one with
  // the key `Start`.
  expect(heard.mock.calls.some(([val]) => val.key === 'Start')).toBe(starts)
})

it.each([
  { key: 'OpenDanmaku' as const, isOn: false, switches: true },
  { key: 'OpenDanmaku3' as const, isOn: true, switches: false },
  { key: 'CloseDanmaku' as const, isOn: true, switches: true },
  { key: 'CloseDanmaku2' as const, isOn: false, switches: false },
])('switches danmu only if they are not as asked: %o', ({ key, isOn, switches }) => {
  const { handleTurnDanmu } = listen()
  useStore().dispatch('setDanmuStatus', isOn)
  say(key)
  // Exactly one of the two may happen: the switch is called, or a toast says that danmu are
  // already as asked.
  expect([handleTurnDanmu.mock.calls.length, toast.mock.calls.length]).toEqual(switches ? [1, 0] : [0, 1])
})
