/*
 * Tests how transparent and always-on-top windows stack, take the mouse and the keys, and keep
 * their state on an X11 display. Most tests begin with openOverlay, which gives them a display, a
 * simulated person and a client whose first window is the overlay. They steer that client by run,
 * call and inPage, and judge the outcome by single pixels of the screen or by values read from the
 * page. The effects pass through several processes, so most checks poll. Where the expected
 * picture is there beforehand, a fixed wait comes first, since a poll would pass at once.
 */
import { readFileSync } from 'node:fs'
import { setTimeout as wait } from 'node:timers/promises'
import { afterAll, expect, it, onTestFinished } from 'vitest'
import { Desktop } from '@/shell/chromium/desktop'
import { loweringDelay } from '@/shell/chromium/x11-frame'
import { startDisplay } from '../support/display'
import { sitDownAt } from '../support/person'
import { newFolder, removeFolders, startFixture, type Fixture } from './small-client/start'

/**
 * These paths are relative so that they hold both in the repository and in the fixture that is
 * built for Electron.
 */
const overlay = 'test/shell/small-client/overlay.html'
const page = 'test/shell/small-client/page.html'
const preload = 'test/shell/small-client/preload.cjs'
const green = [204, 255, 204]
/**
 * The bar of the overlay lets a fifth of the colour beneath it through: 0.2 * 204 is 41 and 0.2 *
 * 255 is 51.
 */
const barOverGreen = [41, 51, 41]
const onX11 = it.skipIf(process.platform !== 'linux')

afterAll(removeFolders)

function start(...options: Parameters<typeof startFixture>): Fixture {
  const fixture = startFixture(...options)
  // SIGKILL also ends a client whose windows refuse to close. Waiting for the exit means that the
  // client is gone before removeFolders deletes its user data.
  onTestFinished(async () => {
    fixture.process.kill('SIGKILL')
    await fixture.ended
  })
  return fixture
}

/** A display with a client on it that shows a transparent window. */
async function openOverlay(displayOptions = {}) {
  const display = await startDisplay('1280x800', displayOptions)
  const person = await sitDownAt(display.env)
  const desktop = await Desktop.connect(display.env.DISPLAY, 1)
  // Registered before the client starts. Vitest runs these hooks in reverse order, so the client
  // is killed while its display still exists.
  onTestFinished(() => {
    person.leave()
    desktop.client.terminate()
    display.stop()
  })
  const client = start(display.env)
  await client.run(
    async ({ BrowserWindow, screen }, { overlay, preload }) => {
      // The window covers the whole display, so coordinates in the page equal those on the screen,
      // which the clicks and pixels of the tests rely on.
      const { bounds } = screen.getPrimaryDisplay()
      const win = new BrowserWindow({
        ...bounds,
        frame: false,
        transparent: true,
        webPreferences: { preload },
      })
      await win.loadFile(overlay)
    },
    { overlay, preload },
  )
  // Beyond its size the page gets no mouse, and Chromium may take a while to notice that it has a new one.
  await expect.poll(() => inPage(client, '[innerWidth, innerHeight]')).toEqual([1280, 800])
  const pixel = async (x: number, y: number) => {
    const { data } = await desktop.pixelsOf({ x, y, width: 1, height: 1 })
    // The bytes of a pixel arrive as blue, green, red. They are turned round to compare with
    // colours written as RGB.
    return [data[2], data[1], data[0]]
  }
  return { ...display, client, person, pixel }
}

/**
 * Evaluates code in the page of the client's first window, which is the overlay in a client from
 * openOverlay. A promise is awaited, and the result must survive the trip through the process
 * channel.
 */
const inPage = (fixture: Fixture, code: string) =>
  fixture.run(
    ({ BrowserWindow }, code) => BrowserWindow.getAllWindows()[0]!.webContents.executeJavaScript(code),
    code,
  )

/**
 * Calls a method of the client's first window by its name, because the window itself can't leave
 * the main process. Reflect.apply keeps the window as `this`.
 */
const call = (fixture: Fixture, method: keyof Electron.BrowserWindow & string, ...args: unknown[]) =>
  fixture.run(
    ({ BrowserWindow }, { method, args }) => {
      const win = BrowserWindow.getAllWindows()[0]!
      return Reflect.apply(win[method] as () => unknown, win, args) as unknown
    },
    { method, args },
  )

/** Another program that fills the screen with green. */
async function startSlides(env: NodeJS.ProcessEnv): Promise<Fixture> {
  const slides = start(env)
  await slides.run(async ({ BrowserWindow }, page) => {
    const win = new BrowserWindow({ frame: false, fullscreen: true })
    await win.loadFile(page)
    // Without a declaration `clicks` becomes a global of the page, so a later inPage can read it.
    await win.webContents.executeJavaScript(`clicks = 0; addEventListener('click', () => clicks++)`)
  }, page)
  return slides
}

/** A small red window above the overlay. */
const openTool = (client: Fixture, [x, y] = [1000, 600]) =>
  client.run(
    async ({ BrowserWindow }, { page, place }) => {
      // As it can't take the focus, opening it leaves the keys where they were. At the default
      // place it covers x 1000 to 1150 and y 600 to 750, hence the tests' pixel at 1050, 650.
      const win = new BrowserWindow({ ...place, frame: false, focusable: false })
      win.setAlwaysOnTop(true, 'screen-saver')
      await win.loadFile(page)
      await win.webContents.executeJavaScript(`document.body.style.background = 'red'`)
    },
    { page, place: { x, y, width: 150, height: 150 } },
  )

// The tool has the higher level, 'screen-saver' over 'pop-up-menu', and both must outlast a
// full-screen window that opens after them.
onX11('a small window above an overlay stays there when a slide show begins', async () => {
  const { env, client, pixel } = await openOverlay()
  await openTool(client)
  await call(client, 'setAlwaysOnTop', true, 'pop-up-menu')
  await startSlides(env)
  const barAndSmall = () => Promise.all([pixel(300, 130), pixel(1050, 650)])
  await expect.poll(barAndSmall).toEqual([barOverGreen, [255, 0, 0]])
})

onX11('of an overlay and a small window of its level, the one that was raised last is on top', async () => {
  const { env, client, pixel } = await openOverlay()
  await call(client, 'setAlwaysOnTop', true, 'screen-saver')
  await startSlides(env)
  // Here the tool lies over the bar, so the one pixel at 300, 130 tells which of the two is on
  // top.
  await openTool(client, [250, 50])
  const bar = () => pixel(300, 130)
  await expect.poll(bar).toEqual([255, 0, 0])
  await call(client, 'moveTop')
  // The bar now dims the tool instead of the slides: a fifth of 255 is 51.
  await expect.poll(bar).toEqual([51, 0, 0])
  await client.run(({ BrowserWindow }) => BrowserWindow.getAllWindows().at(-1)!.moveTop())
  await expect.poll(bar).toEqual([255, 0, 0])
})

onX11(
  "an overlay blends with another program's full screen, stays above it and passes clicks on",
  async () => {
    const { env, client, person, pixel } = await openOverlay()
    const slides = await startSlides(env)
    const barAndCorner = () => Promise.all([pixel(300, 130), pixel(101, 101)])
    // An overlay of normal level is hidden by the slides, so its bar can't be seen yet.
    await expect.poll(barAndCorner).toEqual([green, green])

    await call(client, 'setAlwaysOnTop', true, 'screen-saver')
    await expect.poll(barAndCorner).toEqual([barOverGreen, green])
    // The click lands in the page's input field, so it counts as one click and the key that
    // follows is typed there.
    await person.click(150, 220)
    await expect.poll(() => call(client, 'isFocused')).toBe(true)
    await person.press('A')
    await expect
      .poll(() => inPage(client, `[clicks, document.querySelector('input').value]`))
      .toEqual([1, 'a'])

    // From here on clicks fall through to the slides, while `forward` still reports mouse moves to
    // the page. So its click count stays at 1 and `moves` grows.
    await call(client, 'setIgnoreMouseEvents', true, { forward: true })
    await inPage(client, 'moves = 0')
    await person.click(700, 150)
    await expect.poll(() => inPage(slides, 'clicks')).toBe(1)
    await expect
      .poll(() => inPage(client, '[clicks, moves > 0, document.hasFocus()]'))
      .toEqual([1, true, false])
    expect(await call(slides, 'isFocused')).toBe(true)
    // The slides have the focus now, and still the overlay must lie above them.
    expect(await barAndCorner()).toEqual([barOverGreen, green])

    for (const [away, back] of [
      ['hide', 'showInactive'],
      ['minimize', 'restore'],
    ] as const) {
      await call(client, away)
      await expect.poll(barAndCorner).toEqual([green, green])
      await call(client, back)
      await expect.poll(barAndCorner).toEqual([barOverGreen, green])
    }

    // Once it is an ordinary window, a click that reaches the slides can raise them over it. A
    // click before the lowering wouldn't, so the poll clicks again each time.
    await call(client, 'setAlwaysOnTop', false)
    // The shell lowers a window with a delay.
    await expect.poll(() => person.click(700, 150).then(barAndCorner)).toEqual([green, green])
  },
)

onX11(
  'who switches back to an overlay gets its slides and tools too, minimised or not, but not who presses one of its buttons',
  async () => {
    const { env, client, person, pixel } = await openOverlay()
    await call(client, 'setAlwaysOnTop', true, 'pop-up-menu')
    const slides = await startSlides(env)
    await slides.run(async ({ BrowserWindow }, page) => {
      // Lies over the slides and belongs to the same program. Red at 700, 150 means that the
      // slides are behind it, green that they were raised over it.
      const other = new BrowserWindow({ x: 600, y: 100, width: 300, height: 150, frame: false })
      await other.loadFile(page)
      await other.webContents.executeJavaScript(`document.body.style.background = 'red'`)
    }, page)
    const isFocused = () => call(client, 'isFocused')
    const red = [255, 0, 0]
    await expect.poll(() => pixel(700, 150)).toEqual(red)

    await person.drag([150, 220], [154, 220])
    await expect.poll(isFocused).toBe(true)
    // The pixel is red already, so only a pause gives a wrongly raised slide show time to appear.
    await wait(300)
    expect(await pixel(700, 150)).toEqual(red)

    // Takes the focus from the overlay, so that the next call is a real switch back to it.
    await slides.run(({ BrowserWindow }) => BrowserWindow.getAllWindows().at(-1)!.focus())
    await expect.poll(isFocused).toBe(false)
    await call(client, 'focus')
    await expect.poll(() => pixel(700, 150)).toEqual(green)

    // The window manager's menu minimises all three.
    await openTool(client)
    const slidesAndTool = () => Promise.all([pixel(700, 150), pixel(1050, 650)])
    await expect.poll(slidesAndTool).toEqual([green, red])
    for (const key of ['Alt+Space', 'N']) await person.press(key)
    await expect.poll(() => call(client, 'isMinimized')).toBe(true)
    // With the slides minimised, the other red window shows again. The second matcher accepts a
    // colour that lacks 255 or 0, as green does, and so rejects the red of the tool.
    await expect.poll(slidesAndTool).toEqual([red, expect.not.arrayContaining(red)])
    await call(client, 'restore')
    await expect.poll(slidesAndTool).toEqual([green, red])
    await expect.poll(isFocused).toBe(true)
  },
)

onX11('a transparent window can refuse to close, reloads itself and keeps local storage', async () => {
  const { client, person } = await openOverlay()
  await client.run(({ BrowserWindow }) => {
    BrowserWindow.getAllWindows()[0]!.on('close', event => {
      event.preventDefault()
      // The fixture adds this to `events`, next to what `app` emits. The exact list below thus
      // also shows that neither attempt made the app quit.
      process.send?.({ event: 'close' })
    })
  })
  await expect.poll(() => call(client, 'isFocused')).toBe(true)
  await person.press('Alt+F4')
  await inPage(client, 'window.close()')
  await expect.poll(() => client.events).toEqual(['ready', 'close', 'close'])

  // The timer lets the script return its answer before the reload discards the page. Afterwards
  // `old` is gone with the former page, while local storage remains.
  await inPage(client, `localStorage.kept = 'yes'; window.old = true; setTimeout(() => location.reload())`)
  const state = () => inPage(client, '[localStorage.kept, typeof old, history.length]')
  await expect.poll(state).toEqual(['yes', 'undefined', 1])
})

onX11(
  'the page gets the mouse up to the edges of the screen, and keeps the focus at each click',
  async () => {
    const { client, person } = await openOverlay()
    await expect.poll(() => call(client, 'isFocused')).toBe(true)
    await inPage(client, `blurs = 0; void addEventListener('blur', () => blurs++)`)
    // The last pixels of a 1280x800 screen are 1279 and 799. A window that is off by one would
    // miss one of these clicks.
    const edges = [
      [640, 799],
      [640, 0],
      [1279, 400],
      [0, 400],
    ] as const
    for (const [x, y] of edges) await person.click(x, y)
    await expect.poll(() => inPage(client, '[clicks, blurs, document.hasFocus()]')).toEqual([4, 0, true])
  },
)

onX11('a child window stays above its always-on-top parent, and closes with it', async () => {
  const { client, person, pixel } = await openOverlay()
  await call(client, 'setAlwaysOnTop', true, 'pop-up-menu')
  await client.run(async ({ BrowserWindow }, page) => {
    const [parent] = BrowserWindow.getAllWindows()
    const bounds = { x: 250, y: 50, width: 300, height: 150 }
    await new BrowserWindow({ ...bounds, parent, frame: false, focusable: false }).loadFile(page)
  }, page)
  await expect.poll(() => pixel(300, 130)).toEqual(green)
  // Both the click and moveTop would raise the parent over its child if the two were stacked
  // independently. The pause gives that time to show.
  await person.click(150, 220)
  await call(client, 'moveTop')
  await wait(300)
  await expect.poll(() => pixel(300, 130)).toEqual(green)

  const left = await client.run(({ BrowserWindow }) => {
    const [parent] = BrowserWindow.getAllWindows()
    new BrowserWindow({ show: false }) // keeps the app running
    parent!.destroy()
    // Counted in the same turn as destroy(), so the child must be gone at once. Of the three
    // windows just the hidden one is left.
    return BrowserWindow.getAllWindows().length
  })
  expect(left).toBe(1)
})

onX11('what is on top stays above a full-screen window that stops being on top', async () => {
  const { client, person, pixel } = await openOverlay()
  await call(client, 'setFullScreen', true)
  await call(client, 'setAlwaysOnTop', true, 'pop-up-menu')
  await client.run(async ({ BrowserWindow }, page) => {
    const below = new BrowserWindow({ x: 600, y: 300, width: 100, height: 100 })
    await below.loadFile(page)
    const above = new BrowserWindow({ x: 250, y: 50, width: 300, height: 150, frame: false, show: false })
    // The level is set while the window is hidden, so it first appears in its right place.
    // showInactive then leaves the focus alone.
    above.setAlwaysOnTop(true, 'screen-saver')
    await above.loadFile(page)
    above.showInactive()
  }, page)
  await expect.poll(() => call(client, 'isFocused')).toBe(false)
  await person.click(150, 220)
  await expect.poll(() => call(client, 'isFocused')).toBe(true)

  await call(client, 'setAlwaysOnTop', false)
  // The lowering comes after loweringDelay, so an earlier look would see the stacking from before
  // it.
  await wait(2 * loweringDelay)
  await expect.poll(() => pixel(300, 130)).toEqual(green)
})

onX11('the dialog of a file field lies above an always-on-top window, and gives the keys back', async () => {
  const { env, client, person, pixel } = await openOverlay()
  await startSlides(env)
  await call(client, 'setAlwaysOnTop', true, 'pop-up-menu')
  // Openbox would rather give them to the overlay or the slides than to a window without an entry in the task bar.
  await client.run(async ({ BrowserWindow }, overlay) => {
    const bounds = { x: 600, y: 100, width: 400, height: 500 }
    const chat = new BrowserWindow({ ...bounds, frame: false, transparent: true, skipTaskbar: true })
    chat.setAlwaysOnTop(true, 'screen-saver')
    await chat.loadFile(overlay)
    // The same page lies at 600, 100 here, so its input, at 150, 220 in the page, is clicked at
    // 750, 320 on the screen.
    await chat.webContents.executeJavaScript(`void (document.querySelector('input').type = 'file')`)
  }, overlay)
  const focused = () =>
    client.run(({ BrowserWindow }) => BrowserWindow.getAllWindows().map(win => win.isFocused()))
  await expect.poll(() => person.click(150, 220).then(focused)).toEqual([true, false])
  // This point is right of the chat, which ends at x 1000, so it shows the slides' green whenever
  // no dialog covers it.
  const defaultButton = () => pixel(1014, 516)

  await person.click(750, 320)
  await expect.poll(defaultButton).toEqual([80, 150, 245])
  await expect.poll(() => person.press('Escape').then(defaultButton)).toEqual(green)
  await expect.poll(focused).toEqual([false, true])
})

// Nothing can blend the window with what lies beneath, so its see-through parts come out white.
onX11('without a compositor the window is opaque and its page is told to drop the margin', async () => {
  const { client, pixel } = await openOverlay({ compositor: false })
  await expect.poll(() => pixel(700, 150)).toEqual([255, 255, 255])
  expect(await inPage(client, `getComputedStyle(document.body).getPropertyValue('--window-margin')`)).toBe(
    '0px',
  )
})

onX11('windows that open while the main process is busy get their place all the same', async () => {
  const { client, pixel } = await openOverlay()
  await client.run(async ({ BrowserWindow }, page) => {
    BrowserWindow.getAllWindows()[0]!.hide()
    // Nobody wakes this wait, so each tick blocks the main process for the full 150 ms, and the
    // windows open between the blocks.
    const busy = setInterval(() => Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 150))
    for (const [index, transparent] of [true, false, true].entries()) {
      const bounds = { x: 300 + index * 300, y: 600, width: 100, height: 100 }
      await new BrowserWindow({ ...bounds, frame: false, transparent }).loadFile(page)
    }
    clearInterval(busy)
  }, page)
  // The windows start at x 300, 600 and 900 and are 100 wide, so these points lie in the middle of
  // each.
  const colors = () => Promise.all([350, 650, 950].map(x => pixel(x, 680)))
  await expect.poll(colors).toEqual([green, green, green])
})

onX11('a window gets the size that it was given last, however late the window manager is', async () => {
  const { client, manager } = await openOverlay()
  // A stopped window manager answers nothing until SIGCONT. The requests to hide, show and resize
  // pile up meanwhile, and the old 1280x800 must not win over the last size.
  process.kill(manager!, 'SIGSTOP')
  await call(client, 'hide')
  await call(client, 'showInactive')
  await call(client, 'setBounds', { x: 100, y: 100, width: 300, height: 200 })
  await wait(500)
  process.kill(manager!, 'SIGCONT')
  await expect.poll(() => inPage(client, '[innerWidth, innerHeight]')).toEqual([300, 200])
  expect(await call(client, 'getSize')).toEqual([300, 200])
})

// An attached Playwright would resume them and hide the fault.
onX11('workers and audio worklets start', async () => {
  const { client } = await openOverlay()
  // The worker starts after the worklet module has loaded, so 42 proves both. If either hangs, the
  // promise never settles and the test times out.
  const started = `(async () => {
    const script = code => URL.createObjectURL(new Blob([code], { type: 'text/javascript' }))
    await new AudioContext().audioWorklet.addModule(script(''))
    return new Promise(done => (new Worker(script('postMessage(42)')).onmessage = ({ data }) => done(data)))
  })()`
  expect(await inPage(client, started)).toBe(42)
})

onX11('flushed cookies survive when all processes are killed', async () => {
  const folder = newFolder()
  const first = start({ DISPLAY: '' }, { folder })
  await first.run(async ({ session }) => {
    const { cookies } = session.defaultSession
    // In seconds, an hour ahead. Without an expiry it would be a session cookie, which isn't meant
    // to outlive the browser.
    const expirationDate = Date.now() / 1000 + 3600
    await cookies.set({ url: 'https://www.lumora.example', name: 'sid', value: 'kept', expirationDate })
    await cookies.flushStore()
  })
  const { pid } = first.process
  // Linux lists the child processes here as numbers separated by spaces. The browser is the one
  // whose command name begins with 'chrom'.
  const children = readFileSync(`/proc/${pid}/task/${pid}/children`, 'utf8').trim().split(' ')
  const browser = children.find(child => readFileSync(`/proc/${child}/comm`, 'utf8').startsWith('chrom'))
  process.kill(-Number(browser), 'SIGKILL') // its whole process group
  await first.ended
  // Uses the same folder, and starts after the first client has exited, so the cookie can come
  // only from what was written to disk.
  const second = start({ DISPLAY: '' }, { folder })
  const cookies = await second.run(({ session }) => session.defaultSession.cookies.get({}))
  expect(cookies.map(({ value }) => value)).toEqual(['kept'])
})
