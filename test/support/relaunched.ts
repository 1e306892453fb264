import { chromium, type Page } from 'playwright-core'
import { waitFor } from './waiting'

/** The main window's page after a crash or relaunch, over a new connection: the old one died with its page. */
export const mainPage = (devtools: number): Promise<Page> =>
  waitFor(async () => {
    // The previous browser may still answer and then exit, so each attempt is short.
    const browser = await chromium.connectOverCDP(`http://127.0.0.1:${devtools}`, { timeout: 5000 })
    const pages = browser.contexts().flatMap(context => context.pages())
    const page = pages.find(each => each.url().includes('/teacher/index.html'))
    const isAlive = page?.waitForFunction(() => 'bridge' in window, undefined, { timeout: 1000 })
    if (await isAlive?.catch(() => undefined)) return page
    await browser.close()
  }, 'the relaunched main window')
