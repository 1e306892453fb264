import { expect, it } from 'vitest'
import type { Desktop } from './desktop'
import { WindowStack } from './window-stack'

it('leaves the events of a minimised window to its frame while the desktop still calls it active', async () => {
  const [lesson, slideShow] = [1, 2]
  let active = lesson
  const watched: number[] = []
  const desktop = {
    atoms: {},
    client: { DeleteProperty() {} },
    holders: new Map(),
    numbers: async (_wid: number, property: string) => (property === '_NET_ACTIVE_WINDOW' ? [active] : []),
    boundsOf: async () => ({ x: 0, y: 0, width: 1, height: 1 }),
    fillsMonitor: () => true,
    watch: (wid: number) => void watched.push(wid),
    write() {},
  }
  const stack = new WindowStack(desktop as unknown as Desktop)
  const window = { handle: lesson, level: 1, fillsMonitor: () => true }
  stack.add(window)
  stack.remove(window)
  await stack.followFocus()
  active = slideShow
  await stack.followFocus()
  expect(watched).toEqual([slideShow])
})
