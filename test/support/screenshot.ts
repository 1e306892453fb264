import type { Page } from 'playwright-core'
import type { ClientUnderTest } from './client'

/** The screenshot page of a display, once it has frozen it. */
export async function frozen(client: ClientUnderTest, displayId = ''): Promise<Page> {
  const page = await client.window(`/screenshot/index.html?displayId=${displayId}`)
  await page.locator('.screenshot-background').waitFor()
  await page.waitForFunction(() => innerWidth > 500) // a new window gets its size a moment later
  return page
}

/** Waits until the display is no longer frozen. */
export const ended = (page: Page) => page.locator('.screenshot-background').waitFor({ state: 'detached' })
