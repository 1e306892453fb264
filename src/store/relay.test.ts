import { expect, it } from 'vitest'
import { inMemoryPage } from './in-memory'
import { createMasterStore } from './master'
import { joinStore } from './page'

const settled = () => new Promise(resolve => setTimeout(resolve))

async function twoPages() {
  const master = createMasterStore()
  const [left, right] = [inMemoryPage(master, 1), inMemoryPage(master, 2)]
  return { master, leftPage: left, left: await joinStore(left.bridge), right: await joinStore(right.bridge) }
}

it('shares a listed change with every process once it has come back', async () => {
  const { master, left, right } = await twoPages()
  left.dispatch('setNormalSet', { lang: 'en' })
  expect(left.state.normalSet.lang).toBe('')
  await settled()
  for (const { state } of [left, right, master]) {
    expect(state.normalSet).toMatchObject({ lang: 'en', screenshotShortcuts: true })
  }
})

it('keeps any other change in the page that made it', async () => {
  const { master, left, right } = await twoPages()
  left.dispatch('setVisibleLesson', true)
  expect(left.state.visibleLesson).toBe(true)
  await settled()
  expect(right.state.visibleLesson).toBe(false)
  expect(master.state.visibleLesson).toBe(false)
})
