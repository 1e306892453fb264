/*
 * Runs a small client in a child process and checks what the shell gives it: messages, windows,
 * quitting, request headers, dialogs, displays and capture. Functions given to `fixture.run`
 * execute in that process, so they take values as an argument and return their findings, while
 * messages from `process.send` gather in `fixture.events`. The first group runs once with a
 * display and once without; the tests after it start a display themselves where they need one, and
 * some use a simulated person's mouse and keys. Started processes join the `running` list, which
 * is emptied after each test.
 */
import { existsSync, mkdirSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join, resolve } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, it, type TestContext } from 'vitest'
import { answer, openDisplay } from '@/shell/chromium/desktop'
import { startDisplay, type TestDisplay } from '../support/display'
import { sitDownAt } from '../support/person'
import { newFolder, removeFolders, startFixture, type Fixture } from './small-client/start'

// What the client relies on, whichever shell is there.

const page = 'test/shell/small-client/page.html'
const preload = resolve('test/shell/small-client/preload.cjs') // Electron wants an absolute path
/**
 * Whatever is started has to be put here, or it outlives its test. Tests that call `startFixture`
 * directly add their fixture themselves.
 */
const running: Fixture[] = []

/**
 * The conditional type takes the parameters of `startFixture` after its environment, so this
 * function follows when they change. The display's environment comes after the fixed locale and
 * could override it.
 */
function start(
  display: TestDisplay,
  ...options: Parameters<typeof startFixture> extends [object, ...infer R] ? R : never
) {
  const fixture = startFixture({ LANG: 'en_US.UTF-8', ...display.env }, ...options)
  running.push(fixture)
  return fixture
}

afterEach(async () => {
  // Taking everything out of the list at once leaves it empty for the next test. The end of each
  // process is awaited, so that it no longer holds a folder or the display by then.
  for (const { process, ended } of running.splice(0)) {
    process.kill('SIGKILL')
    await ended
  }
})
afterAll(removeFolders)

const needsDisplay = 'needs Xvfb'

/** A display for one test, which is skipped where there can be none. */
async function displayFor({ skip, onTestFinished }: TestContext, size: string): Promise<TestDisplay> {
  const display = await startDisplay(size)
  // Registered before the skip, because a skip leaves the test at once and the display must be
  // stopped even then.
  onTestFinished(() => display.stop())
  skip(!display.env.DISPLAY, needsDisplay)
  return display
}

const modes = [
  { mode: 'on a display', display: () => startDisplay() },
  { mode: 'without a display', display: async () => ({ env: { DISPLAY: '' }, stop: () => {} }) },
]

describe.each(modes)('the shell $mode', ({ mode, display: startOne }) => {
  let display: TestDisplay
  beforeAll(async () => void (display = await startOne()))
  // Only the first mode can lack something it needs. The second is without a display on purpose
  // and must not be skipped for it.
  beforeEach(({ skip }) => skip(mode === 'on a display' && !display.env.DISPLAY, needsDisplay))
  afterAll(() => display.stop())

  it('gives pages their preload first and carries structured messages in order', async () => {
    const fixture = start(display)
    const found = await fixture.run(
      async ({ BrowserWindow, ipcMain }, { page, preload }) => {
        const received: number[] = []
        ipcMain.on('count', (_event, count: number) => received.push(count))
        ipcMain.handle('same', (_event, value: unknown) => value)
        ipcMain.handle('fail', () => {
          throw new RangeError('too far')
        })
        const win = new BrowserWindow({
          show: false,
          webPreferences: { preload, additionalArguments: ['--role=x'] },
        })
        await win.loadFile(page, { hash: '/lesson?id=5' })
        const fromPage = await win.webContents.executeJavaScript(`(async () => {
          for (let i = 0; i < 2000; i++) bridge.send('count', i)
          const { bytes, at, map, none } = await bridge.invoke('same', {
            bytes: new Uint8Array(3_000_000).fill(7), at: new Date(5), map: new Map([[1, 'a']]), none: undefined,
          })
          return {
            atStart, hash: location.hash, argv: bridge.argv.includes('--role=x'),
            same: [bytes.length, bytes[2_999_999], at.getTime(), map.get(1), none],
            problem: await bridge.invoke('fail').catch(error => error.message),
            reactive: await bridge.invoke('same', new Proxy({}, {})).catch(error => 'refused'),
          }
        })()`)
        // This is judged after the page's `invoke` calls have been answered. They were sent after
        // the 2000 counts, so with the order kept all counts have arrived by now.
        const inOrder = received.length === 2000 && received.every((count, index) => count === index)
        return { ...fromPage, inOrder }
      },
      { page, preload },
    )
    // The page's `none` is undefined but arrives here as null, as JSON writes an undefined item of
    // an array. The proxy is refused because structured cloning cannot copy one.
    expect(found).toEqual({
      atStart: 'object',
      hash: '#/lesson?id=5',
      argv: true,
      same: [3_000_000, 7, 5, 'a', null],
      problem: "Error invoking remote method 'fail': RangeError: too far",
      reactive: 'refused',
      inOrder: true,
    })
  })

  it('moves and resizes windows within their limits, and emits the events', async () => {
    const fixture = start(display)
    const found = await fixture.run(async ({ BrowserWindow, screen }, page) => {
      const events: string[] = []
      const win = new BrowserWindow({ width: 500, height: 300, minWidth: 200, show: false, frame: false })
      for (const event of ['show', 'move', 'resize', 'enter-full-screen', 'leave-full-screen', 'hide']) {
        win.on(event as 'show', () => void events.push(event))
      }
      await win.loadFile(page)
      const inPage = () => win.webContents.executeJavaScript('[innerWidth, innerHeight]')
      /** Waits for the page to have this size. If it never does, the caller reads the wrong one and fails. */
      const settle = async (width: number, height: number) => {
        // At most 300 rounds of 100 ms, that is about 30 seconds. The page is asked and not the
        // window, since its size follows the window's with a delay.
        for (let tries = 0; tries < 300 && String(await inPage()) !== `${width},${height}`; tries++) {
          await new Promise(done => setTimeout(done, 100))
        }
      }
      const before = [win.isVisible(), await inPage()]
      win.show()
      win.setBounds({ x: 40, y: 50, width: 300, height: 200 })
      await settle(300, 200)
      const placed = [win.getBounds(), await inPage()]
      // The width of 84 is below the minimum and becomes 200; the height has no minimum, so 44
      // stays.
      win.setSize(84, 44)
      await settle(200, 44)
      const small = await inPage()
      win.setFullScreen(true)
      const { bounds } = screen.getPrimaryDisplay()
      await settle(bounds.width, bounds.height)
      const full = [await inPage(), [bounds.width, bounds.height]]
      win.setFullScreen(false)
      await settle(200, 44)
      win.hide()
      // How many move and resize events come is left open. The set keeps the first of each kind,
      // so only the order in which the kinds first appear is compared.
      return { before, placed, small, full, after: win.getSize(), events: [...new Set(events)] }
    }, page)
    // The display's size is not known beforehand. Both places of `full` are compared with the size
    // that the screen reported, so what is really tested is that the page has filled it.
    expect(found).toEqual({
      before: [false, [500, 300]],
      placed: [{ x: 40, y: 50, width: 300, height: 200 }, [300, 200]],
      small: [200, 44],
      full: [found.full[1], found.full[1]],
      after: [200, 44],
      events: ['show', 'resize', 'move', 'enter-full-screen', 'leave-full-screen', 'hide'],
    })
  })

  it("quits in Electron's order, and a window can refuse", async () => {
    const fixture = start(display)
    await fixture.run(async ({ app, BrowserWindow }, page) => {
      const win = new BrowserWindow()
      await win.loadFile(page)
      // The first close finds 1 and is refused, the second finds 0 and goes through.
      let refusals = 1
      win.on('close', event => {
        process.send?.({ event: 'close' })
        if (refusals-- > 0) event.preventDefault()
      })
      win.on('closed', () => process.send?.({ event: 'closed' }))
      app.quit()
      // The second quit has to wait until the first has been called off by the refusal.
      setTimeout(() => app.quit(), 100)
    }, page)
    await fixture.ended
    // A refused close ends the first attempt before "will-quit". The second attempt starts again
    // from "before-quit" and reaches the end only after the window has closed.
    expect(fixture.events).toEqual([
      'ready',
      'before-quit',
      'close',
      'before-quit',
      'close',
      'closed',
      'will-quit',
      'quit',
    ])
  })

  it('lets windows close at any moment of their opening, and nothing is left of them', async () => {
    const found = await start(display).run(
      async ({ BrowserWindow, desktopCapturer, dialog }, { page, preload }) => {
        // Together with the five delays these make ten windows, closed at different points between
        // their creation and the end of their loading.
        const moments = ['did-navigate', 'dom-ready', 'first-paint', 'did-finish-load', 'did-stop-loading']
        const closings = [0, 50, 100, 200, 400, ...moments].map(async moment => {
          const win = new BrowserWindow({ webPreferences: { preload } })
          const closed = new Promise<void>(done => win.once('closed', () => done()))
          if (typeof moment === 'number') setTimeout(() => win.close(), moment)
          else win.webContents.once(moment as 'dom-ready', () => win.close())
          const loaded = win.loadFile(page).catch(() => {}) // refused when the window closes before
          return Promise.all([closed, loaded])
        })
        const asked = dialog.showMessageBox({ message: 'Really?', buttons: ['Yes', 'No'], cancelId: 1 })
        // The message box is a window too, and as the newest it is the last in the list. Closing
        // it without an answer must count as the cancel button, number 1.
        BrowserWindow.getAllWindows().at(-1)!.close()
        await Promise.all(closings)
        await new Promise(done => setTimeout(done, 500)) // late events of the closed pages
        const sources = await desktopCapturer.getSources({ types: ['window'] })
        // The capturer is asked as well as the window list, since a native window could be left
        // behind after its object has gone.
        return [(await asked).response, BrowserWindow.getAllWindows().length, sources.length]
      },
      { page, preload },
    )
    expect(found).toEqual([1, 0, 0])
  })

  it("passes a second instance's arguments to the first, and a killed client leaves no lock or process", async () => {
    const folder = newFolder()
    const first = start(display, { folder })
    const processes = await first.run(async ({ BrowserWindow }, page) => {
      const win = new BrowserWindow()
      await win.loadFile(page)
      return [win.webContents.getOSProcessId()]
    }, page)
    // It has the same folder as the first, which holds the lock, so this one passes its arguments
    // on and ends by itself.
    const second = start(display, { folder, args: ['lumora://join?code=ABCDE'] })
    await second.ended
    expect(first.argvOfSecond.flat()).toContain('lumora://join?code=ABCDE')

    // SIGKILL leaves the client no chance to tidy up. The third start must get the lock in spite
    // of whatever the first left in the folder.
    first.process.kill('SIGKILL')
    await first.ended
    const third = start(display, { folder })
    expect(await third.run(({ app }) => app.hasSingleInstanceLock())).toBe(true)
    // These are the page processes, not the killed one, so they have to end by themselves. Linux
    // lists running processes under /proc; a path that is gone means an ended process.
    await expect.poll(() => processes.filter(id => existsSync(`/proc/${id}`))).toEqual([])
  })

  it('changes the headers of the requests that a rule names, cookies included', async () => {
    const received: string[][] = []
    const service = createServer((request, response) => {
      received.push([request.url!, request.headers.referer ?? '', request.headers.cookie ?? ''])
      // A different value for this one path, so that a stored cookie would show whether its answer
      // had overwritten the earlier one.
      const sid = request.url === '/foreign' ? 'foreign' : 'secret'
      // A request with credentials is only accepted if the answer names the origin itself, not
      // "*". The picture alone may be cached and sets no cookie, so repeated fetches of it need
      // not reach the service.
      response.writeHead(200, {
        'access-control-allow-origin': request.headers.origin ?? '*',
        'access-control-allow-credentials': 'true',
        ...(request.url === '/picture'
          ? { 'cache-control': 'max-age=60' }
          : { 'set-cookie': [`sid=${sid}; Path=/; HttpOnly`, 'plain=1; Path=/other'] }),
      })
      response.end('fine')
    })
    await new Promise<void>(done => service.listen(0, '127.0.0.1', done))
    const port = (service.address() as AddressInfo).port
    const cookies = await start(display).run(
      async ({ BrowserWindow, session }, { page, port }) => {
        const { webRequest, cookies } = session.defaultSession
        const filter = { urls: ['http://*.service.localhost/*'] }
        // Limited to requests by script: the image later in the test has to keep the page's own
        // Referer.
        webRequest.onBeforeSendHeaders({ ...filter, types: ['xhr'] }, ({ requestHeaders }, send) => {
          send({ requestHeaders: { ...requestHeaders, Referer: 'https://www.lumora.example/' } })
        })
        webRequest.onHeadersReceived(filter, ({ responseHeaders = {} }, go) => {
          // The header's name may come in either spelling. The lower-case entry is removed after
          // reading, or the unchanged cookies would be sent on beside the rewritten ones.
          const set = responseHeaders['Set-Cookie'] ?? responseHeaders['set-cookie'] ?? []
          delete responseHeaders['set-cookie']
          // The page belongs to another site than the service. Without SameSite=None the browser
          // would not send the cookie along with the page's requests.
          go({
            responseHeaders: {
              ...responseHeaders,
              'Set-Cookie': set.map(cookie => `${cookie};SameSite=None;Secure`),
            },
          })
        })
        const win = new BrowserWindow({ show: false })
        await win.loadFile(page)
        const call = (host: string, path = host) =>
          win.webContents.executeJavaScript(
            `fetch('http://${host}:${port}/${path}', { credentials: 'include' }).then(answer => answer.text())`,
          )
        // The first call receives the cookie, the second must bring it back. The third goes to a
        // host outside the filter, whose cookie stays unchanged and is not kept for this page.
        await call('www.service.localhost')
        await call('www.service.localhost')
        await call('www.other.localhost')
        const kept = await cookies.get({ name: 'sid' })
        await cookies.remove('https://www.service.localhost/', 'sid')
        const left = await cookies.get({ name: 'sid' })
        // The answer is text and not a picture, so the end of the request is reported by
        // `onerror`. The sid was removed just before, so none is sent, but the answer sets it
        // again; the picture's request then carries it.
        await win.webContents.executeJavaScript(`new Promise(done => {
          Object.assign(new Image(), { onerror: done, src: 'http://www.service.localhost:${port}/image' })
        })`)
        const started = Date.now()
        for (let time = 0; time < 6; time++) await call('www.service.localhost', 'picture')
        const fromCache = Date.now() - started < 4000 // nothing waits for cookies that cannot come

        // Electron keeps one listener for each of these events, so this replaces the Referer's
        // rule. The new pair strips cookies in both directions: the service sees none, and its
        // "foreign" must not replace the stored "secret".
        webRequest.onBeforeSendHeaders(filter, ({ requestHeaders }, send) => {
          delete requestHeaders['Cookie']
          send({ requestHeaders })
        })
        webRequest.onHeadersReceived(filter, ({ responseHeaders = {} }, go) => {
          delete responseHeaders['Set-Cookie']
          go({ responseHeaders })
        })
        await call('www.service.localhost', 'foreign')
        const untouched = (await cookies.get({ name: 'sid' })).map(({ value }) => value)
        return [kept.map(({ name, value, sameSite }) => [name, value, sameSite]), left, fromCache, untouched]
      },
      { page, port },
    )
    service.close()
    // Six fetches of the picture leave one entry, as the other five come from the cache.
    expect(received).toEqual([
      ['/www.service.localhost', 'https://www.lumora.example/', ''],
      ['/www.service.localhost', 'https://www.lumora.example/', 'sid=secret'],
      ['/www.other.localhost', 'http://app.localhost/', ''],
      ['/image', 'http://app.localhost/', ''],
      ['/picture', 'https://www.lumora.example/', 'sid=secret'],
      ['/foreign', 'http://app.localhost/', ''],
    ])
    // "no_restriction" is Electron's word for SameSite=None. The empty list shows that the removal
    // worked, although it named an https address for a cookie that came over http.
    expect(cookies).toEqual([[['sid', 'secret', 'no_restriction']], [], true, ['secret']])
  })

  it('reports crashed pages, refused links and pop-ups; external pages get no preload', async () => {
    // The page writes into its title whether it can see the preload's `bridge`, which makes the
    // answer readable from the main process.
    const outside = createServer((_request, response) => {
      response.setHeader('content-type', 'text/html').end('<script>document.title = typeof bridge</script>')
    })
    await new Promise<void>(done => outside.listen(0, '127.0.0.1', done))
    const address = `http://outside.localhost:${(outside.address() as AddressInfo).port}/`
    const found = await start(display).run(
      async ({ app, BrowserWindow }, { page, preload, address }) => {
        const events: string[] = []
        const win = new BrowserWindow({ webPreferences: { preload } })
        const { webContents } = win
        const died = () => new Promise(done => webContents.once('render-process-gone', done))
        await win.loadFile(page)
        webContents.setWindowOpenHandler(({ url }) => {
          events.push(`opens ${new URL(url).hostname}`)
          return { action: 'deny' }
        })
        const refuse = (event: Electron.Event<Electron.WebContentsWillNavigateEventParams>) => {
          events.push(`goes to ${new URL(event.url).hostname}`)
          event.preventDefault()
        }
        webContents.on('will-navigate', refuse)
        // Both ways out at once: a new window and a navigation. The `true` marks a user gesture,
        // without which the pop-up might be blocked before the handler hears of it.
        await webContents.executeJavaScript(`open('${address}'); location.href = '${address}'`, true)
        while (events.length < 2) await new Promise(done => setTimeout(done, 50))
        await new Promise(done => setTimeout(done, 500)) // time for a refused page or window to appear after all
        // The path and the number of windows show that the refusals had effect: still the first
        // page, and still one window.
        events.push(new URL(webContents.getURL()).pathname, `${BrowserWindow.getAllWindows().length}`)

        webContents.off('will-navigate', refuse)
        await win.loadURL(address)
        events.push(await webContents.executeJavaScript('document.title'))

        app.once('render-process-gone', (_event, _contents, { reason }) => events.push(reason))
        await win.loadFile(page)
        // The listener must be in place before the kill, or the event could pass unheard.
        const gone = died()
        // It is 0 until a request of the page reveals it. Killing 0 would end this whole test run.
        while (!webContents.getOSProcessId())
          await webContents.executeJavaScript('fetch(location.href).then(() => 0, () => 0)')
        process.kill(webContents.getOSProcessId(), 'SIGKILL')
        await gone
        // A crashed page can be loaded again in the same window, and the last "object" shows that
        // its preload runs again too.
        await win.loadFile(page)
        events.push(await webContents.executeJavaScript('typeof bridge'))
        return events
      },
      { page, preload, address },
    )
    outside.close()
    expect(found).toEqual([
      'opens outside.localhost',
      'goes to outside.localhost',
      `/${page}`,
      '1',
      'undefined',
      'crashed',
      'object',
    ])
  })

  it('asks for a folder in a window that tests can answer', async () => {
    const folder = newFolder()
    mkdirSync(join(folder, 'Lessons'))
    const answer = await start(display, { folder }).run(async ({ app, dialog }, defaultPath) => {
      // Listening starts before the dialog is asked for, since its window is created during that
      // call or soon after.
      const opened = new Promise<Electron.BrowserWindow>(done =>
        app.once('browser-window-created', (_event, win) => done(win)),
      )
      const asked = dialog.showOpenDialog({ defaultPath, properties: ['openDirectory'] })
      const win = await opened
      // The dialog may not have drawn its buttons yet, so the script looks every 20 ms until one
      // has exactly this text.
      const click = (text: string) =>
        win.webContents.executeJavaScript(
          `new Promise(done => (function look() {
            const button = [...document.querySelectorAll('button')].find(({ textContent }) => textContent === '${text}')
            if (button) done(button.click())
            else setTimeout(look, 20)
          })())`,
        )
      await click('Lessons/')
      await click('Choose').catch(() => {}) // the window may close before the script has returned
      return asked
    }, folder)
    expect(answer).toEqual({ canceled: false, filePaths: [join(folder, 'Lessons')] })
  })

  it('counts displays that come and go', async () => {
    const folder = newFolder()
    const list = join(folder, 'displays')
    // Each entry is a size and a position, with an optional scale after "@". The variable names a
    // file here and not the displays themselves, so that the list can change while the client
    // runs.
    writeFileSync(list, '1920x1080+0+0 1280x720+1920+0@1.5')
    const fixture = startFixture({ ...display.env, LUMORA_DISPLAYS: list }, { folder })
    running.push(fixture)
    const before = await fixture.run(({ screen }) => {
      screen.on('display-removed', (_event, { id }) => process.send?.({ event: `removed ${id}` }))
      // The rectangle reaches from x 1900 to 2200: 20 pixels of it lie on the first display and
      // 280 on the second, so the second matches.
      const matching = screen.getDisplayMatching({ x: 1900, y: 0, width: 300, height: 300 })
      return [screen.getAllDisplays().length, matching.id, matching.scaleFactor, matching.bounds.x]
    })
    expect(before).toEqual([2, 2, 1.5, 1920])
    writeFileSync(list, '1920x1080+0+0')
    await expect.poll(() => fixture.events).toContain('removed 2')
  })
})

it('quits cleanly when its parent process is gone', async () => {
  const fixture = startFixture({ DISPLAY: '' })
  running.push(fixture)
  await fixture.run(({ BrowserWindow }, page) => new BrowserWindow().loadFile(page), page)
  // Closing the channel is what a child notices when its parent has gone, and it can be done
  // without ending this test.
  fixture.process.disconnect()
  // Exit code 0 and no signal: the client left by itself, although it still had a window open.
  expect(await fixture.ended).toEqual([0, null])
})

it('the user moves a window by its title bar, clicks through one, and has none of the browser’s shortcuts', async context => {
  const display = await displayFor(context, '1280x800')
  const person = await sitDownAt(display.env)
  const fixture = start(display)
  await fixture.run(
    async ({ BrowserWindow, globalShortcut }, { page, preload }) => {
      const below = new BrowserWindow({
        x: 100,
        y: 100,
        width: 400,
        height: 300,
        frame: false,
        webPreferences: { preload },
      })
      await below.loadFile(page)
      const above = new BrowserWindow({
        x: 100,
        y: 500,
        width: 400,
        height: 200,
        frame: false,
        webPreferences: { preload },
      })
      await above.loadFile(page)
      for (const win of [below, above]) {
        await win.webContents.executeJavaScript(`clicks = 0; moves = 0
          addEventListener('click', () => clicks++); addEventListener('mousemove', () => moves++)`)
      }
      // This window stays on top but lets clicks through to whatever is below. With `forward` its
      // page still hears of the mouse's movements, so it counts moves but no clicks.
      above.setAlwaysOnTop(true, 'screen-saver')
      above.setIgnoreMouseEvents(true, { forward: true })
      // A page stays after a refused navigation, so its window must still ask before it closes.
      await new Promise<void>(refused => {
        below.webContents.on('will-navigate', event => {
          event.preventDefault()
          refused()
        })
        // Delayed until the surrounding function has returned; the listener above is already
        // waiting for the navigation.
        setImmediate(
          () => void below.webContents.executeJavaScript(`location.href = 'http://127.0.0.1:9999/'`),
        )
      })
      // Each request to close is reported and refused, so both windows last until the end and the
      // number of requests can be counted.
      below.on('close', event => {
        process.send?.({ event: 'asked' })
        event.preventDefault()
      })
      globalShortcut.register('CommandOrControl+Shift+L', () => process.send?.({ event: 'shortcut' }))
      below.focus()
    },
    { page, preload },
  )
  // Gives the positions of the windows first and then, for each page, its clicks and whether the
  // mouse moved over it, both in the order of creation.
  const look = () =>
    fixture.run(async ({ BrowserWindow }) => {
      const windows = BrowserWindow.getAllWindows()
      const seen = windows.map(win => win.webContents.executeJavaScript('[clicks, moves > 0]'))
      return [windows.map(win => win.getPosition()), await Promise.all(seen)]
    })

  await wait(300)
  // The grip is 10 pixels below the window's top edge. The pointer goes 100 to the right and 300
  // down, which takes the window from (100, 100) to (200, 400).
  await person.drag([200, 110], [300, 410])
  await expect.poll(async () => (await look())[0]![0]).toEqual([200, 400])
  // Now the first window lies under the second one.
  await person.click(250, 560)
  // At y 440 there is only the lower window. This press must not add to the page's clicks.
  await person.click(250, 440, 3)
  await expect.poll(look).toEqual([
    [
      [200, 400],
      [100, 500],
    ],
    [
      [1, true],
      [0, true],
    ],
  ])

  // Of these only the registered Ctrl+Shift+L and Alt+F4 may leave a trace. Had Ctrl+W closed a
  // window, there would be a second "asked".
  for (const keys of ['Ctrl+N', 'Ctrl+T', 'Ctrl+W', 'F11', 'Ctrl+Shift+L', 'Alt+F4']) await person.press(keys)
  await expect.poll(() => fixture.events).toEqual(['ready', 'shortcut', 'asked'])

  // The same holds after a router's navigation.
  await fixture.run(({ BrowserWindow }) =>
    BrowserWindow.getAllWindows()[0]!.webContents.executeJavaScript(`history.replaceState({}, '')`),
  )
  await person.press('Alt+F4')
  await expect.poll(() => fixture.events).toEqual(['ready', 'shortcut', 'asked', 'asked'])
  expect((await look())[0]).toHaveLength(2)
  person.leave()
})

it('asks in its own dialog for the file fields of a page and of an embedded one from outside', async context => {
  // The same field and script go into the page and into the embedded one. Both report to the
  // topmost window, so one list hears of either.
  const field = `<input type="file" style="display: block; width: 400px; height: 100px"><script>
    for (const name of ['cancel', 'change']) {
      addEventListener(name, ({ target }) => top.postMessage([name, target.files[0]?.name], '*'))
    }
  </script>`
  const outside = createServer((_request, response) => {
    response.setHeader('content-type', 'text/html').end(field)
  })
  await new Promise<void>(done => outside.listen(0, '127.0.0.1', done))
  context.onTestFinished(() => void outside.close())
  const { port } = outside.address() as AddressInfo
  const display = await displayFor(context, '1280x800')
  const person = await sitDownAt(display.env)
  const folder = newFolder()
  writeFileSync(join(folder, 'notes'), 'x')
  // The dialog starts in the documents folder, so this variable lets the person type the bare name
  // "notes".
  const fixture = start({ ...display, env: { ...display.env, XDG_DOCUMENTS_DIR: folder } })
  await fixture.run(
    async ({ BrowserWindow }, { page, content }) => {
      const win = new BrowserWindow({ x: 100, y: 100, width: 600, height: 400, frame: false })
      await win.loadFile(page)
      // A contextual fragment is used because scripts in it run, which those set through innerHTML
      // do not. The last expression is a promise, so the call returns only when the embedded page
      // has loaded.
      await win.webContents.executeJavaScript(`
        heard = []
        addEventListener('message', ({ data }) => heard.push(data))
        document.body.replaceChildren(document.createRange().createContextualFragment(${JSON.stringify(content)}))
        new Promise(done => document.querySelector('iframe').onload = done)`)
    },
    { page, content: `${field}<iframe src="http://outside.localhost:${port}/" width="500" height="200">` },
  )
  const heard = () =>
    fixture.run(({ BrowserWindow }) =>
      BrowserWindow.getAllWindows()[0]!.webContents.executeJavaScript('heard'),
    )
  // The y picks the field: 150 is in the page's own, 260 in the embedded one. A cancelled choice
  // has no file, and its missing name arrives as null.
  const steps: [y: number, answer: () => Promise<void>, event: (string | null)[]][] = [
    [150, () => person.press('Escape'), ['cancel', null]],
    [150, () => person.type('notes').then(() => person.press('Enter')), ['change', 'notes']],
    [260, () => person.type('notes').then(() => person.press('Enter')), ['change', 'notes']],
  ]
  for (const [index, [y, answerDialog, event]] of steps.entries()) {
    await person.doubleClick(200, y)
    // Typing may begin only when the page has lost the focus and the dialog's text field has it.
    // The list has exactly two items, so the double click must not have opened two dialogs.
    await expect
      .poll(() =>
        fixture.run(({ BrowserWindow }) =>
          Promise.all(
            BrowserWindow.getAllWindows().map(({ webContents }) =>
              webContents.executeJavaScript(`document.hasFocus() && document.activeElement.type`),
            ),
          ),
        ),
      )
      .toEqual([false, 'text'])
    await answerDialog()
    // The list grows by one with each step, so the step's index is also that of its event.
    await expect.poll(async () => ((await heard()) as unknown[])[index]).toEqual(event)
  }
  person.leave()
})

it('a window in full screen takes clicks and keys again after it was minimised', async context => {
  const display = await displayFor(context, '1280x800')
  const person = await sitDownAt(display.env)
  const fixture = start(display)
  await fixture.run(async ({ BrowserWindow }, page) => {
    const win = new BrowserWindow({ frame: false })
    await win.loadFile(page)
    win.setSimpleFullScreen(true)
    await win.webContents.executeJavaScript(`heard = []
      for (const kind of ['click', 'keydown']) addEventListener(kind, ({ key }) => heard.push(key ?? kind))`)
  }, page)
  const heard = () =>
    fixture.run(({ BrowserWindow }) => {
      const { webContents } = BrowserWindow.getAllWindows()[0]!
      // Reading also empties the list, so each attempt sees only its own click and key.
      return webContents.executeJavaScript('heard.splice(0)') as Promise<string[]>
    })
  const clickAndType = async () => {
    await person.click(600, 400)
    await person.press('A')
    return heard()
  }
  // Input that comes too early is lost, so each attempt clicks and types again until the page
  // receives both.
  await expect.poll(clickAndType).toEqual(['click', 'a'])
  for (const [change, isMinimized] of [
    ['minimize', true],
    ['restore', false],
  ] as const) {
    await fixture.run(({ BrowserWindow }, change) => BrowserWindow.getAllWindows()[0]![change](), change)
    // The window manager carries out the change with a delay. Restoring before the window is
    // really minimised would test nothing.
    const state = () => fixture.run(({ BrowserWindow }) => BrowserWindow.getAllWindows()[0]!.isMinimized())
    await expect.poll(state).toBe(isMinimized)
  }
  await expect.poll(clickAndType).toEqual(['click', 'a'])
  person.leave()
})

it('opens no browser window for a link that is dropped on a page', async context => {
  const display = await displayFor(context, '1280x800')
  const person = await sitDownAt(display.env)
  const fixture = start(display)
  await fixture.run(
    async ({ BrowserWindow }, { page, preload }) => {
      // Side by side with a gap: the first covers x 0 to 500, the second 600 to 1100.
      for (const x of [0, 600]) {
        const win = new BrowserWindow({
          x,
          y: 0,
          width: 500,
          height: 400,
          frame: false,
          webPreferences: { preload },
        })
        await win.loadFile(page)
        await win.webContents.executeJavaScript(`seen = false
          addEventListener('dragover', () => (seen = true))
          document.body.insertAdjacentHTML('beforeend', '<a href="http://127.0.0.1:9/" style="font-size: 99px">Link</a>')`)
      }
    },
    { page, preload },
  )
  await wait(300)
  const look = () =>
    fixture.run(async ({ BrowserWindow, desktopCapturer }) => {
      // A size of 0 spares the capturer the thumbnails; only the number of windows matters here.
      const size = { width: 0, height: 0 }
      const windows = await desktopCapturer.getSources({ types: ['window'], thumbnailSize: size })
      const [, second] = BrowserWindow.getAllWindows()
      return [await second!.webContents.executeJavaScript('seen'), windows.length]
    })
  // Runs before the button is released. The drop waits until the second page has noticed the drag,
  // and a little longer, so that it really lands there.
  const isSeen = () =>
    expect
      .poll(look)
      .toEqual([true, 2])
      .then(() => wait(300))
  // From the link in the first window to the empty part of the second.
  await person.drag([80, 100], [800, 300], isSeen)
  await wait(1000)
  // The capturer also counts windows that the client did not create itself, so a browser window
  // opened by the drop would make three.
  expect(await look()).toEqual([true, 2])
  person.leave()
})

it('takes the scale of a high-DPI desktop, fills its displays to the pixel, and moves windows by as much as the pointer', async context => {
  // Neither side divides evenly by the scale of 1.5, which brings the rounding to light.
  const display = await displayFor(context, '1402x1001')
  const person = await sitDownAt(display.env)
  const { client, screen } = await openDisplay(display.env.DISPLAY)
  // Written before the client starts, which finds its scale there: 144 dpi against the usual 96
  // gives 1.5.
  client.ChangeProperty(0, screen[0]!.root, 23 /* RESOURCE_MANAGER */, 31, 8, 'Xft.dpi:\t144\n')
  const fixture = start(display)
  const found = await fixture.run(
    async ({ BrowserWindow, screen }, { page, preload }) => {
      const webPreferences = { preload }
      const { bounds, scaleFactor } = screen.getPrimaryDisplay()
      const full = new BrowserWindow({ ...bounds, frame: false, webPreferences })
      const place = { x: 100, y: 200, width: 400, height: 300 }
      const win = new BrowserWindow({ ...place, frame: false, webPreferences })
      await Promise.all([full.loadFile(page), win.loadFile(page)])
      const seen = '[screenX, screenY, innerWidth, innerHeight, devicePixelRatio]'
      return {
        display: [bounds, scaleFactor],
        window: await win.webContents.executeJavaScript(seen),
        full: full.getNativeWindowHandle().readUInt32LE(),
      }
    },
    { page, preload },
  )
  // 1402 / 1.5 is 934.67 and becomes 935; 1001 / 1.5 is 667.33 and becomes 667.
  expect(found).toMatchObject({
    display: [{ x: 0, y: 0, width: 935, height: 667 }, 1.5],
    window: [100, 200, 400, 300, 1.5],
  })
  // Scaled back, 935 × 667 would be 1402.5 × 1000.5 pixels. The server must report the exact 1402
  // × 1001, with no strip left over at the edge.
  const size = () => answer<object>(reply => client.GetGeometry(found.full, reply))
  await expect.poll(size).toMatchObject({ width: 1402, height: 1001 })
  client.terminate()
  await wait(300)
  // The person works in pixels. The grip at (300, 315) is (200, 210) for the client, just below
  // the window's top, and the way of 300 pixels is 200 units: from (100, 200) to (300, 400).
  await person.drag([300, 315], [600, 615])
  const place = () => fixture.run(({ BrowserWindow }) => BrowserWindow.getAllWindows()[1]!.getBounds())
  await expect.poll(place).toEqual({ x: 300, y: 400, width: 400, height: 300 })
  person.leave()
})

it('captures a window itself, whatever covers it, until it closes', async context => {
  const display = await displayFor(context, '1280x800')
  const fixture = startFixture(display.env)
  running.push(fixture)
  const seen = await fixture.run(
    async ({ BrowserWindow, desktopCapturer }, { page, preload }) => {
      const open = async (x: number, y: number) => {
        const win = new BrowserWindow({
          x,
          y,
          width: 300,
          height: 200,
          frame: false,
          webPreferences: { preload },
        })
        await win.loadFile(page)
        return win
      }
      const viewer = await open(600, 400)
      // Partly beyond the edge of the screen.
      const shared = await open(-50, 100)
      // Lies exactly on the shared window. If the capture took the screen's picture, it would show
      // this one's red.
      const cover = await open(-50, 100)
      await cover.webContents.executeJavaScript(`document.body.style.background = 'red'`)
      await new Promise(done => setTimeout(done, 500))
      const sources = await desktopCapturer.getSources({
        types: ['window'],
        thumbnailSize: { width: 30, height: 20 },
      })
      const { id, thumbnail } = sources.find(source => source.id === shared.getMediaSourceId())!
      // Makes a piece of script that shrinks the source to 30 × 20 and compares red and green in
      // one pixel. Comparing the two channels leaves room for the small colour changes of video.
      const colour = (source: string) => `(async () => {
        const canvas = new OffscreenCanvas(30, 20).getContext('2d')
        canvas.drawImage(${source}, 0, 0, 30, 20)
        const [red, green] = canvas.getImageData(10, 10, 1, 1).data
        return green > red ? 'green' : red > green ? 'red' : 'none'
      })()`
      const inPage = (code: string) => viewer.webContents.executeJavaScript(code) as Promise<string>
      // Two ways to the same window: first its thumbnail from the list, then a live stream opened
      // by its id.
      const pictures = [
        await inPage(`fetch('${thumbnail.toDataURL()}').then(reply => reply.blob()).then(createImageBitmap)
          .then(picture => ${colour('picture')})`),
        await inPage(`(async () => {
          const desktop = { mandatory: { chromeMediaSource: 'desktop', chromeMediaSourceId: '${id}' } }
          const stream = await navigator.mediaDevices.getUserMedia({ video: desktop })
          window.ended = new Promise(done => (stream.getVideoTracks()[0].onended = () => done('ended')))
          window.video = document.createElement('video')
          video.srcObject = stream
          await video.play()
          return ${colour('video')}
        })()`),
      ]
      // The stream is still running, so closing its window has to end the track; the page's
      // `ended` promise resolves only then.
      shared.close()
      return [...pictures, await inPage('ended')]
    },
    { page, preload },
  )
  expect(seen).toEqual(['green', 'green', 'ended'])
})

it('captures the display or the window that a source names', async context => {
  const display = await displayFor(context, '1280x800')
  const fixture = startFixture({ ...display.env, LUMORA_DISPLAYS: '800x800+0+0 480x800+800+0' })
  running.push(fixture)
  const captures = await fixture.run(
    async ({ BrowserWindow, desktopCapturer }, { page, preload }) => {
      const win = new BrowserWindow({
        x: 900,
        y: 100,
        width: 200,
        height: 300,
        frame: false,
        webPreferences: { preload },
      })
      await win.loadFile(page)
      await new Promise(done => setTimeout(done, 500))
      // Thumbnails keep their proportions within 240 × 240: 800 × 800 becomes 240 wide, 480 × 800
      // becomes 144, and the window's 200 × 300 becomes 160.
      const sources = await desktopCapturer.getSources({
        types: ['screen', 'window'],
        thumbnailSize: { width: 240, height: 240 },
      })
      // The pixel (110, 145) tells the sources apart. On the second display it is the screen's
      // (910, 145), inside the window that starts at (900, 100); in the window's own picture it is
      // inside as well, but on the first display no window lies there. The limit of 960 is above
      // all three widths, so none may be scaled down.
      const capture = (id: string) =>
        win.webContents.executeJavaScript(`(async () => {
          const desktop = { mandatory: { chromeMediaSource: 'desktop', chromeMediaSourceId: '${id}' } }
          const video = document.createElement('video')
          video.srcObject = await navigator.mediaDevices.getUserMedia({ video: desktop })
          const limits = { width: { max: 960 }, frameRate: { max: 15 } }
          await video.srcObject.getVideoTracks()[0].applyConstraints(limits)
          await video.play()
          const canvas = document.createElement('canvas').getContext('2d')
          canvas.drawImage(video, 0, 0)
          const [red, green, blue] = canvas.getImageData(110, 145, 1, 1).data
          return [video.videoWidth, video.videoHeight, green > 230 && red < green && blue < green]
        })()`)
      const seen = []
      for (const { id, thumbnail } of sources) seen.push([thumbnail.getSize().width, ...(await capture(id))])
      return seen
    },
    { page, preload },
  )
  // The page is green, and it is on the second display.
  expect(captures).toEqual([
    [240, 800, 800, false],
    [144, 480, 800, true],
    [160, 200, 300, true],
  ])
})
