import type { Page } from 'playwright-core'

export async function crash(page: Page): Promise<void> {
  const session = await page.context().newCDPSession(page)
  const crashed = page.waitForEvent('crash')
  session.send('Page.crash').catch(() => {})
  await crashed
}

/** Ends every page at once, which the Chromium shell's main process outlives. */
export async function crashBrowser(page: Page): Promise<void> {
  const browser = page.context().browser()!
  const session = await browser.newBrowserCDPSession()
  const gone = new Promise(done => browser.once('disconnected', done))
  session.send('Browser.crash').catch(() => {})
  await gone
}
