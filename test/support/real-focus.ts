import type { Page } from 'playwright-core'

/** Playwright makes every page believe that it has the focus. This lets the page see the truth again. */
export async function useRealFocus(page: Page): Promise<void> {
  const session = await page.context().newCDPSession(page)
  // Only a change takes effect, and a new session starts with the emulation off.
  for (const enabled of [true, false]) await session.send('Emulation.setFocusEmulationEnabled', { enabled })
}

/** Waits until a real keyboard's keys reach the page. A new window gets the focus a moment after it is shown. */
export async function untilFocused(page: Page): Promise<void> {
  await useRealFocus(page)
  await page.waitForFunction(() => document.hasFocus())
}
