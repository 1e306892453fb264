/*
 * Runs the link's state through openings, closings and heartbeats with a real store, while
 * `xintiao` is mocked so that a test decides what PowerPoint answers. The link's variables belong
 * to the module, so they pass from the first test to the second, although each creates its own
 * store.
 */
import { AddinStatusMap } from '@/shared/constants'
import { createMasterStore } from '@/store/master'
import { expect, it, onTestFinished, vi } from 'vitest'
import { createLumo, type Lumo } from '../lumo'
import { isLinked, openLink, sentXintiao } from './link'

const xintiao = vi.hoisted(() => vi.fn<() => Promise<boolean>>())
vi.mock('./power-point-script', () => ({ powerPointScript: { xintiao } }))

it('is open again for the pages after they have seen their last presentation close', () => {
  const store = createMasterStore()
  createLumo({ from: undefined, store, main: {} as Lumo['main'], addinQueue: [] })
  openLink()
  store.dispatch('setAddinStatus', AddinStatusMap.NO)
  openLink()
  expect(store.state.addinStatus).toBe(AddinStatusMap.STARTING)

  store.dispatch('setAddinStatus', AddinStatusMap.SCREENING)
  openLink()
  expect(store.state.addinStatus).toBe(AddinStatusMap.SCREENING)
})

it('closes when PowerPoint has ended, but not if it has started while it was looked for', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const waitCloseApp = vi.fn()
  const main = { waitCloseApp, clearWaitCloseApp() {} } as unknown as Lumo['main']
  createLumo({ from: undefined, store: createMasterStore(), main, addinQueue: [] })
  openLink()
  // This raises `signs` between the call and its answer, so the `false` is distrusted and the next
  // call is armed in 30 seconds.
  xintiao.mockImplementationOnce(async () => {
    openLink()
    return false
  })
  sentXintiao(true)
  await vi.advanceTimersByTimeAsync(0)
  expect(isLinked()).toBe(true)

  xintiao.mockResolvedValue(false)
  // Exactly the heartbeat's interval: the armed call fires, and nothing has been heard since.
  await vi.advanceTimersByTimeAsync(30_000)
  expect(isLinked()).toBe(false)
  expect(waitCloseApp).toHaveBeenCalledOnce()
})
