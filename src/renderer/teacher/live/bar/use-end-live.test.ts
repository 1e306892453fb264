// @vitest-environment jsdom
import { eventBus } from '@/renderer/common/event-bus'
import { connectStore, useStore } from '@/store'
import { inMemoryPage } from '@/store/in-memory'
import { createMasterStore } from '@/store/master'
import { mount } from '@vue/test-utils'
import { expect, it, onTestFinished, vi } from 'vitest'
import { provideOnAir } from '../../common/on-air'
import { useEndLive } from './use-end-live'

const callService = vi.hoisted(() => vi.fn())
const engine = vi.hoisted(() => ({ stopPush: vi.fn(), destroy: vi.fn() }))
vi.mock('@/renderer/common/bridge', () => ({ bridge: { send() {}, on: () => () => {} } }))
vi.mock('@/renderer/common/call-service', () => ({ callService }))
vi.mock('@/renderer/features/live/engine/varizada-live', () => ({ varizadaLive: { value: engine } }))
await connectStore(inMemoryPage(createMasterStore()).bridge)
vi.useFakeTimers()

it('stops a failed push without the service, and tells it once it can be reached', async () => {
  // The composable registers unmount hooks, so it has to run inside a mounted component.
  const layer = mount({
    setup() {
      provideOnAir({ onLeave() {} })
      useEndLive()
      return () => null
    },
  })
  onTestFinished(() => layer.unmount())
  useStore().dispatch('live/setLiveInfo', { liveId: 7 })
  const timedOut = { ok: false, isTemporary: true, message: 'timeout' }
  callService.mockResolvedValue({ ok: true })
  // Queued for the first call alone: it fails after 20 s with an error marked temporary. Later
  // calls get the successful default.
  callService.mockReturnValueOnce(new Promise(resolve => setTimeout(resolve, 20_000, timedOut)))
  const endLive = () => eventBus.emit('LIVE_SETTING', { command: 'EndLive', val: undefined })

  // The first command clears the live from the store without waiting for the service, so the
  // second finds no running live and makes no call.
  endLive()
  endLive()
  await vi.advanceTimersByTimeAsync(1000)
  // The engine comes from a dynamic import and is destroyed in a zero-delay timer, hence the
  // settling and the extra millisecond. The service has still not answered.
  await vi.dynamicImportSettled()
  await vi.advanceTimersByTimeAsync(1)
  expect(engine.destroy).toHaveBeenCalledOnce()

  endLive()
  // The failure arrives at 20 s and the retry follows 5 s later. It succeeds, so the rest of the
  // minute brings no third call.
  await vi.advanceTimersByTimeAsync(60_000)
  expect(callService.mock.calls.map(call => call[2])).toEqual([{ liveId: 7 }, { liveId: 7 }])
})
