import { chromium, type Page } from 'playwright-core'

/** The main window's page once it lives, over a connection of its own: the one before died with the old page. */
export const mainPage = (devtools: number): Promise<Page> =>
  waitFor(async () => {
    // The browser before may still answer, and end right then.
    const browser = await chromium.connectOverCDP(`http://127.0.0.1:${devtools}`, { timeout: 5000 })
    const pages = browser.contexts().flatMap(context => context.pages())
    const page = pages.find(each => each.url().includes('/teacher/index.html'))
    const lives = page?.waitForFunction(() => 'bridge' in window, undefined, { timeout: 1000 })
    if (await lives?.catch(() => undefined)) return page
    await browser.close()
  })

export async function waitFor<T>(attempt: () => Promise<T>): Promise<NonNullable<T>> {
  const deadline = Date.now() + 20_000
  for (;;) {
    try {
      const result = await attempt()
      if (result) return result
    } catch (error) {
      if (Date.now() > deadline) throw error
    }
    if (Date.now() > deadline) throw new Error('Waited in vain.')
    await new Promise(next => setTimeout(next, 100))
  }
}
