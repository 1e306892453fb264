/*
 * Pins down behaviour of Electron itself, with a small client that is started before each test and
 * killed after it. The functions given to `fixture.run` execute in that other process and cannot
 * reach this file's variables, so values go in as an argument and findings come back as the
 * result. Messages sent with `process.send` are gathered in `fixture.events` in their order.
 */
import { resolve } from 'node:path'
import { afterAll, afterEach, beforeEach, expect, it } from 'vitest'
import { removeFolders, startFixture, type Fixture } from './small-client/start'

// Rules of Electron's that a browser does not have. The Chromium shell enforces them too.

const page = 'test/shell/small-client/page.html'
const preload = resolve('test/shell/small-client/preload.cjs')
let fixture: Fixture

beforeEach(() => void (fixture = startFixture({ DISPLAY: '' })))
afterEach(async () => {
  fixture.process.kill('SIGKILL')
  await fixture.ended
})
afterAll(removeFolders)

it('ignores a quit from a microtask of a cancelled "will-quit", but not a later one', async () => {
  await fixture.run(({ app }) => {
    app.once('will-quit', event => {
      event.preventDefault()
      // This handler runs only once, so a second quit that counted would end the process before
      // the message below is sent. "still running" in the list therefore proves that the quit from
      // the microtask was dropped.
      void Promise.resolve().then(() => app.quit())
      setImmediate(() => {
        process.send?.({ event: 'still running' })
        app.quit()
      })
    })
    setImmediate(() => app.quit())
  })
  await fixture.ended
  const once = ['before-quit', 'will-quit']
  expect(fixture.events).toEqual(['ready', ...once, 'still running', ...once, 'quit'])
})

it('getDisplayMedia fails without a handler, and when the handler refuses', async () => {
  const outcomes = await fixture.run(
    async ({ BrowserWindow, session }, { page, preload }) => {
      const win = new BrowserWindow({ webPreferences: { preload } })
      await win.loadFile(page)
      // Failures are turned into their names, because the page's answer is to be compared as a
      // plain value. The `true` in the calls below stands for a user gesture, which screen capture
      // asks for.
      const code = `navigator.mediaDevices.getDisplayMedia().then(() => 'captured', error => error.name)`
      const withoutHandler = await win.webContents.executeJavaScript(code, true)
      session.defaultSession.setDisplayMediaRequestHandler((_request, callback) => callback(null))
      return [withoutHandler, await win.webContents.executeJavaScript(code, true)]
    },
    { page, preload },
  )
  expect(outcomes).toEqual(['NotSupportedError', expect.stringMatching(/Error$/)])
})

it.skipIf(process.platform === 'darwin')('a transparent window does not report full screen', async () => {
  const found = await fixture.run(({ BrowserWindow, screen }) => {
    const win = new BrowserWindow({ width: 400, height: 300, frame: false, transparent: true })
    win.setFullScreen(true)
    // The window does cover the display's width, yet says that it is not in full screen. Code that
    // uses transparent windows has to remember the state itself.
    return [win.getBounds().width === screen.getPrimaryDisplay().bounds.width, win.isFullScreen()]
  })
  expect(found).toEqual([true, false])
})
