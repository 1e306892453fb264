/*
 * Checks that `refreshDisplays` moves a running screen share to the lesson's display before the
 * new list arrives, and leaves a display that the teacher chose alone. The engine is mocked and
 * the store lives in memory.
 */
import { connectStore, useStore } from '@/store'
import { inMemoryPage } from '@/store/in-memory'
import { createMasterStore } from '@/store/master'
import { expect, it, vi } from 'vitest'
import { refreshDisplays } from './device-lists'

/**
 * Hoisted, because the `vi.mock` factories are moved above the module's ordinary constants.
 */
const { setScreenShare, list } = vi.hoisted(() => ({ setScreenShare: vi.fn(), list: vi.fn() }))
vi.mock('@/renderer/common/bridge', () => ({ bridge: {} }))
vi.mock('@/renderer/features/live/engine/varizada-live', () => ({
  varizadaLive: { value: { setScreenShare } },
  rtcEngine: { value: { getScreenDisplaysInfo: list } },
}))
await connectStore(inMemoryPage(createMasterStore()).bridge)

it('follows a lesson that moves without waiting for the list of displays, but no chosen display', () => {
  const { dispatch, state } = useStore()
  const show = (screen: object) =>
    dispatch('live/setVarizadaConfig', { screen: { ...state.live.varizadaConfig.screen, ...screen } })
  const displays = ['1', '2'].map(displayId => ({ displayId, captureId: `screen:${displayId}:0` }))
  dispatch('live/setDisplays', displays)

  show({ enable: true, captureId: 'screen:1:0', isChosen: false })
  dispatch('setMainDisplayId', 2)
  // Not awaited: the mocked list never calls back, so the promise stays pending and only the
  // synchronous part is checked.
  void refreshDisplays()
  expect(setScreenShare.mock.calls).toEqual([['screen:2:0']])
  show({ isChosen: true })
  dispatch('setMainDisplayId', 1)
  void refreshDisplays()
  expect(setScreenShare).toHaveBeenCalledOnce()
})
