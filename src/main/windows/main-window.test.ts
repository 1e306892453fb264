/*
 * Drives the main window through whole lessons and shows on simulated displays, and checks where
 * it ends up and what its pages are told. Each test starts a client of its own, sends the messages
 * a page would send, lets time pass and then reads the window, the store or the messages received.
 * The waits matter, as much of the work is done after a delay.
 */
import { AddinStatusMap } from '@/shared/constants'
import { afterEach, expect, it, vi } from 'vitest'
import { startWindows, type StartedWindows } from '../../../test/support/main-process'
import { AddinLink } from '../lumo'

// Runs after a failed test too, which may not have reached its own clean-up, such as restoring the
// spy on `setSimpleFullScreen`.
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllEnvs()
  vi.restoreAllMocks()
})

/**
 * The two displays lie side by side: the laptop ends at 1536, where the projector begins.
 */
const laptop = { id: 1, bounds: { x: 0, y: 0, width: 1536, height: 864 }, scaleFactor: 1.25 }
const projector = { id: 2, bounds: { x: 1536, y: 0, width: 1920, height: 1080 }, scaleFactor: 1 }
/** Above the task bar. */
const laptopArea = { ...laptop.bounds, height: 816 }
/**
 * The laptop once it has shrunk to 1280 by 720 on macOS, less 25 at the top: 720 - 25 = 695.
 */
const smallArea = { x: 0, y: 25, width: 1280, height: 695 }

/** PowerPoint's show begins on the projector, as on a shared computer, where the teacher first confirms the account. */
async function beginShow({ send, pass, lumo }: StartedWindows): Promise<void> {
  // This is the projector's left edge in physical pixels: the laptop is 1536 wide at a scale of
  // 1.25, and 1536 * 1.25 = 1920.
  await send('move-external-screen', { left: 1920, top: 0 })
  await send('set-always-top', { alwaysOnTop: true })
  await pass(100)
  await send('teacher-main-show')
  lumo.store.dispatch('setAddinStatus', AddinStatusMap.SCREENING)
  await pass(2000)
}

async function endShow({ send, pass, lumo }: StartedWindows): Promise<void> {
  lumo.store.dispatch('setAddinStatus', AddinStatusMap.QUIT)
  await send('set-always-top', { alwaysOnTop: false })
  await send('teacher-quit-lesson', { minimize: true })
  await pass(1000)
}

it('covers a show on the projector, however often it was minimised, and fits the laptop again without it', async () => {
  const client = await startWindows({ displays: [laptop, projector] })
  const { electron, win, pass, send } = client
  await send('index-start-course')
  // Minimised before the first show and by the end of each, so both rounds begin from a minimised
  // window.
  electron.minimize(win)
  for (const show of ['first', 'second']) {
    await beginShow(client)
    expect(win.getBounds(), show).toEqual(projector.bounds)
    await endShow(client)
    expect(win.isMinimized(), show).toBe(true)
  }
  electron.removeDisplay(projector.id)
  await pass(2000)
  electron.openFromTaskBar(win)
  // The window was minimised when its display went, so it has to fit the laptop once it is opened:
  // 816 high, not 864, as the task bar stays free.
  expect(win.getBounds()).toEqual(laptopArea)

  // The cable is loose.
  electron.addDisplay(projector)
  await pass(2000)
  await beginShow(client)
  electron.removeDisplay(projector.id)
  await pass(2000)
  // The show is still on, so the window covers the whole laptop, task bar included. Only after the
  // show does it go back to the smaller area.
  expect(win.getBounds()).toEqual(laptop.bounds)
  await endShow(client)
  electron.openFromTaskBar(win)
  expect(win.getBounds()).toEqual(laptopArea)
  await send('teacher-end-lesson')
  expect(win.getBounds()).toMatchObject({ width: 1040, height: 640 })
})

it('tells the pages which display it is on, and what the displays are like', async () => {
  const client = await startWindows({ displays: [laptop, projector] })
  const { electron, lumo, pass, send } = client
  // The width is undefined if the list lacks the display that the window is said to be on, so an
  // id without its display fails the test as well.
  const told = () => {
    const { mainDisplayId, displays } = lumo.store.state
    return { on: mainDisplayId, width: displays.find(({ id }) => id === mainDisplayId)?.bounds.width }
  }
  await pass(2000)
  expect(told()).toEqual({ on: laptop.id, width: 1536 })
  await beginShow(client)
  expect(told()).toEqual({ on: projector.id, width: 1920 })
  // The id stays the same, so the pages can learn of this only through the list of displays.
  electron.changeDisplay(projector.id, { bounds: { ...projector.bounds, width: 1280, height: 720 } })
  await pass(2000)
  expect(told()).toEqual({ on: projector.id, width: 1280 })

  // Its cable is loose for a moment, which ends PowerPoint's show.
  electron.removeDisplay(projector.id)
  await send('win-minimize')
  // A gap of half a second must not cost the window its projector, whereas the two seconds further
  // down must.
  await pass(500)
  electron.addDisplay(projector)
  await pass(2000)
  expect(told()).toEqual({ on: projector.id, width: 1920 })
  electron.removeDisplay(projector.id)
  await pass(2000)
  expect(told()).toEqual({ on: laptop.id, width: 1536 })
})

it('tells the pages that the minimised lesson is back on the projector, where it was before', async () => {
  const client = await startWindows({ displays: [laptop, projector] })
  const { electron, lumo, pass, send } = client
  await beginShow(client)
  await send('win-minimize')
  // The lesson is ended on the phone.
  lumo.main.router('index')
  // A change to the laptop makes the client look at the displays again while the window is
  // minimised.
  electron.changeDisplay(laptop.id, { bounds: { ...laptop.bounds, height: 900 } })
  await pass(2000)
  expect(lumo.store.state.mainDisplayId).toBe(laptop.id)
  await beginShow(client)
  // The window was on the projector in the first show as well, so coming back must be reported
  // even though that place is not new to it.
  expect(lumo.store.state.mainDisplayId).toBe(projector.id)
})

it('returns from full screen to where the user has put it', async () => {
  const { electron, win, pass, send } = await startWindows({ displays: [laptop, projector] })
  await send('index-start-course')
  await send('toggle-maximize', false)
  // An x of 1800 is beyond 1536, so the window is on the projector and full screen has to cover
  // that one, not the laptop.
  const place = { x: 1800, y: 200, width: 1200, height: 700 }
  electron.drag(win, place)
  await pass(1000)
  await send('toggle-full-screen', true)
  expect(win.getBounds()).toEqual(projector.bounds)
  await send('toggle-full-screen', false)
  expect(win.getBounds()).toEqual(place)
})

it.each(['win32', 'darwin'] as const)(
  'fills the display that a lesson is dragged to, and keeps its show there if that is gone for a moment (%s)',
  async system => {
    const { electron, lumo, win, pass, send } = await startWindows({ system, displays: [laptop, projector] })
    await send('index-start-course')
    // Past the laptop's right edge at 1536, so the lesson now belongs to the projector.
    electron.drag(win, { x: 1700, y: 30 })
    await pass(2000)
    expect(win.getBounds()).toMatchObject({ x: projector.bounds.x, width: projector.bounds.width })

    lumo.store.dispatch('setFullscreen', true)
    await send('toggle-full-screen', true)
    await pass(2000)
    electron.removeDisplay(projector.id)
    await pass(500)
    electron.addDisplay(projector)
    // Longer than the three seconds after which a change of full screen on macOS counts as over
    // even without an event.
    await pass(4000)
    expect(lumo.store.state.fullscreen).toBe(true)
    expect(win.getBounds()).toEqual(projector.bounds)
    electron.removeDisplay(projector.id)
    await pass(2000)
    // This time the projector stays away, so the show ends instead of going on upon the laptop.
    expect(lumo.store.state.fullscreen).toBe(false)
  },
)

it('stays where the user has put it when the next page wants the same size', async () => {
  const { electron, win, send } = await startWindows()
  await send('index-win-resize', { type: 'main-resize', params: { width: 840, height: 520 } })
  electron.drag(win, { x: 10, y: 20 })
  // Both requests are smaller than the 1024 by 640 that the window gets, so the second brings no
  // new size and must not move it.
  await send('index-win-resize', { type: 'main-resize', params: { width: 840, height: 580 } })
  expect(win.getBounds()).toEqual({ x: 10, y: 20, width: 1024, height: 640 })
})

it('tells the page where the mouse is while clicks go through it, also after that was loaded again', async () => {
  const { electron, win, pass, send, received } = await startWindows({ displays: [laptop] })
  // The reload comes before clicks are let through, so whatever reports the mouse has to outlast
  // the first page.
  win.webContents.reload()
  await pass(1000)
  await send('index-start-course')
  // A finger has left it there.
  electron.moveMouse({ x: 700, y: 500 })
  await send('set-ignore-mouse-events', { ignore: true })
  await pass(100)
  // The mouse has rested at 700, 500 since before the clicks went through, and a resting mouse is
  // not reported.
  expect(received).not.toContainEqual(expect.objectContaining({ channel: 'mouse-move-point' }))
  electron.moveMouse({ x: 100, y: 50 })
  await pass(100)
  // The window begins at 0, 0 on this display, so the point on the screen is also the point in the
  // page.
  expect(received).toContainEqual({ channel: 'mouse-move-point', message: { clientX: 100, clientY: 50 } })
})

it('does not get into the task bar while it is hidden', async () => {
  const { electron, lumo, win, send } = await startWindows()
  lumo.addin = AddinLink.LINKED
  // With the add-in linked, closing hides the window instead of ending the client. Minimising it
  // after that must change nothing.
  electron.close(win)
  await send('win-minimize')
  expect([win.isVisible(), win.isMinimized()]).toEqual([false, false])
})

it('on macOS it leaves the background also if another program covers it, and ends no lesson with PowerPoint', async () => {
  const { electron, lumo, main, win, pass, send, received } = await startWindows({ system: 'darwin' })
  /** As the page believes, which leaves the screen to PowerPoint and its pages meanwhile. */
  const isAway = () => received.findLast(({ channel }) => channel === 'main-minimized')?.message
  lumo.addin = AddinLink.LINKED
  electron.close(win)
  await pass(1)
  expect(isAway()).toBe(true)
  // Now another program lies over the window, and showing it must still tell the page that it is
  // back.
  electron.cover(win)
  main.show()
  await pass(1)
  expect(isAway()).toBe(false)
  await send('index-start-course')
  lumo.addin = AddinLink.CLOSING
  main.waitCloseApp()
  // Ten minutes leave ample time for a delayed end, which must not come while the lesson is open.
  await pass(600_000)
  expect(electron.app.hasEnded()).toBe(false)
})

it('stays with an open director if a shutdown is called off', async () => {
  const { electron, pass, send } = await startWindows()
  await send('open-director')
  electron.shutDown({ isCalledOff: true })
  await pass(10_000)
  expect(electron.app.hasEnded()).toBe(false)
  expect(electron.shutDown()).toBe(true)
})

it('on macOS it is above each show, and fits its display afterwards, whatever that has become', async () => {
  const client = await startWindows({ system: 'darwin', displays: [laptop] })
  const { electron, lumo, win, pass, send } = client
  // `endMacSlideShow` minimises the window only if this add-in is linked, which the end of each
  // round relies on.
  lumo.macAddin = { isLinked: () => true } as typeof lumo.macAddin
  await send('index-start-course')
  const small = { ...laptop.bounds, width: 1280, height: 720 }
  // The first round keeps the display as it is, the second shrinks it in the middle of the show.
  // It stays small after that, so the last check expects the smaller area.
  for (const bounds of [laptop.bounds, small]) {
    await send('mac-main-show')
    await send('set-always-top', { alwaysOnTop: true })
    lumo.store.dispatch('setAddinStatus', AddinStatusMap.SCREENING)
    await pass(1000)
    electron.changeDisplay(laptop.id, { bounds })
    await pass(2000)
    expect([win.getBounds(), win.isAlwaysOnTop()]).toEqual([bounds, true])
    // To leave the show and cover it again would change the Dock once more, and so on.
    const cover = vi.spyOn(win, 'setSimpleFullScreen')
    // Only the work area changes here, and then changes back. The bounds that the window covers
    // stay the same, so there is nothing to place anew.
    electron.changeDisplay(laptop.id, { workArea: bounds })
    electron.changeDisplay(laptop.id, { workArea: undefined })
    await pass(2000)
    expect(cover).not.toHaveBeenCalled()
    cover.mockRestore()
    lumo.store.dispatch('setAddinStatus', AddinStatusMap.QUIT)
    await send('set-always-top', { alwaysOnTop: false })
    await send('mac-show-finished', { minimize: true })
    // The window is minimised only after a timer of 20 ms and a further turn of the event loop, so
    // it can't be checked at once.
    await pass(1000)
    expect(win.isMinimized()).toBe(true)
  }
  electron.openFromTaskBar(win)
  await pass(1000)
  expect([win.getBounds(), win.isAlwaysOnTop()]).toEqual([smallArea, false])
})

it.each(['win32', 'darwin'] as const)(
  'gets the keys of its show back once the floating camera has been moved (%s)',
  async system => {
    const { electron, lumo, win, pass, send } = await startWindows({ system })
    const { liveAvatarWindow } = await import('./live-avatar-window')
    await send('open-live-avatar', {})
    await pass(1000)
    const avatar = liveAvatarWindow.win as unknown as typeof win
    const move = async (x: number) => {
      avatar.focus()
      electron.drag(avatar, { x })
      // The camera waits until 200 ms have passed without a further move before it hands back the
      // keys.
      await pass(1000)
    }
    await move(100)
    // Without a show there is nothing that needs the keys, so the camera keeps them. The same move
    // during a show gives them to the lesson window.
    expect(avatar.isFocused()).toBe(true)
    lumo.store.dispatch('setFullscreen', true)
    await move(200)
    expect(win.isFocused()).toBe(true)
  },
)
