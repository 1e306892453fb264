/*
 * Drives a real WindowStack against a hand-made desktop, which answers property queries from plain
 * values and records what the stack writes, watches and asks for. The tests add windows of their
 * own, then change the focus or the stacking order and compare the records with what is expected.
 * The stack only learns of a change when it is told to look, so `active` or `order` has to be set
 * before followFocus or keepLevels runs.
 */
import { expect, it } from 'vitest'
import type { Desktop } from './desktop'
import { WindowStack, type StackedWindow } from './window-stack'

/**
 * The stack compares monitors with ===, so a window has to return one of these very objects; an
 * equal copy would count as another monitor.
 */
const [laptop, projector] = [
  { x: 0, y: 0, width: 800, height: 600 },
  { x: 800, y: 0, width: 800, height: 600 },
]

/** A window manager with other programs' windows, some of which fill their monitor. */
function play(others: Record<number, { monitor: typeof laptop; fills: boolean }>) {
  const watched: number[] = []
  // A window without an owner has no entry here, whether it never had one or lost it through
  // DeleteProperty, so get gives undefined for both.
  const owners = new Map<number, number | undefined>()
  const order: number[] = []
  const raised: number[] = []
  let active = 0
  const desktop = {
    atoms: {},
    client: { DeleteProperty: (wid: number) => owners.delete(wid) },
    // The object is built anew on each call and so reads the current `active`. Properties it does
    // not list come back empty.
    numbers: async (_wid: number, property: string) =>
      ({ _NET_ACTIVE_WINDOW: [active], _NET_CLIENT_LIST_STACKING: order, WM_STATE: [1] })[property] ?? [],
    boundsOf: async (wid: number) => others[wid],
    monitorOf: ({ monitor }: (typeof others)[number]) => monitor,
    fillsMonitor: ({ fills }: (typeof others)[number]) => fills,
    onlyMonitor: () => projector,
    watch: (wid: number) => void watched.push(wid),
    ask: (wid: number) => void raised.push(wid),
    write: (wid: number, _property: string, _type: string, [owner]: number[]) => void owners.set(wid, owner),
  }
  const stack = new WindowStack(desktop as unknown as Desktop)
  async function focus(wid: number): Promise<void> {
    active = wid
    await stack.followFocus()
    await new Promise(done => setImmediate(done)) // until its place is known
  }
  return { stack, focus, watched, owners, raised, order }
}

const ours = (handle: number, level: number, fills = true): StackedWindow => ({
  handle,
  level,
  monitor: () => projector,
  fillsMonitor: () => fills,
})

it('leaves the events of a minimised window to its frame while the desktop still calls it active', async () => {
  const [lesson, slideShow] = [1, 2]
  const { stack, focus, watched } = play({ [slideShow]: { monitor: projector, fills: true } })
  const window = ours(lesson, 1)
  stack.add(window)
  stack.remove(window)
  await focus(lesson)
  await focus(slideShow)
  expect(watched).toEqual([slideShow])
})

// The notes on the laptop do not change what lies under danmu on the projector: after the lesson
// its owner stays 1, after the browser, which does not fill the monitor, it stays unset.
it('keeps what is on top above the full-screen window of its own monitor, wherever the focus goes', async () => {
  const [lesson, danmu, notes, browser] = [1, 2, 3, 4]
  const { stack, focus, owners } = play({
    [notes]: { monitor: laptop, fills: false },
    [browser]: { monitor: projector, fills: false },
  })
  stack.add(ours(lesson, 0))
  stack.add(ours(danmu, 7, false))
  const seen = []
  for (const wid of [lesson, notes, browser, notes, lesson]) {
    await focus(wid)
    seen.push(owners.get(danmu))
  }
  expect(seen).toEqual([lesson, lesson, undefined, undefined, lesson])
})

it('is always on top of other programs only, for GNOME would open new ones behind the slide show', async () => {
  const [lesson, slideShow, browser] = [1, 2, 3]
  const { stack, focus } = play({
    [slideShow]: { monitor: projector, fills: true },
    [browser]: { monitor: projector, fills: false },
  })
  let isAbove = false
  stack.add({ ...ours(lesson, 1), setAbove: on => void (isAbove = on) })
  const seen = []
  for (const wid of [slideShow, browser, slideShow]) {
    await focus(wid)
    seen.push(isAbove)
  }
  // This also puts another window last in the ground. Without it, the next focus on the slide show
  // would return early, as nothing would have changed.
  stack.followWaylandFocus()
  seen.push(isAbove)
  await focus(slideShow)
  expect([...seen, isAbove]).toEqual([false, true, false, true, false])
})

it('puts what is on top back above a lesson that is clicked, and leaves the rest to the window manager', async () => {
  const [lesson, danmu, settings, camera] = [1, 2, 3, 4]
  const { stack, raised, order } = play({})
  const windows = [ours(lesson, 3, false), ours(danmu, 7, false), ours(settings, 0, false), ours(camera, 7)]
  for (const window of windows) stack.add(window)
  for (const handles of [
    [settings, lesson, danmu, camera],
    [danmu, lesson, settings, camera],
  ]) {
    // Changed in place, because the desktop in play holds this same array. In the second order the
    // lesson covers danmu, 3 below 7; settings has level 0 and camera the same level as danmu, so
    // neither counts.
    order.splice(0, Infinity, ...handles)
    await stack.keepLevels()
  }
  expect(raised).toEqual([danmu])
})

it('asks for an order only once, as the window manager reports what it has refused without end', async () => {
  const [lesson, folded] = [1, 2]
  const { stack, raised, order } = play({})
  stack.add(ours(lesson, 3))
  // Without a monitor in common it does not become transient for the lesson. Both keep owner 0,
  // and only windows with the same owner are compared.
  stack.add({ ...ours(folded, 7, false), monitor: () => undefined })
  for (const handles of [
    [folded, lesson],
    [folded, lesson],
    [lesson, folded],
    [folded, lesson],
  ]) {
    order.splice(0, Infinity, ...handles)
    await stack.keepLevels()
  }
  expect(raised).toEqual([folded, folded])
})
