import { AddinStatusMap } from '@/shared/constants'
import { createMasterStore } from '@/store/master'
import { expect, it, vi } from 'vitest'
import { createLumo, type Lumo } from '../lumo'
import { openLink } from './link'

vi.mock('./power-point-script', () => ({}))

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
