import type { Page } from 'playwright-core'

/** Playwright makes every page believe that it has the focus. This lets the page see the truth again. */
export async function useRealFocus(page: Page): Promise<void> {
  const session = await page.context().newCDPSession(page)
  // Only a change takes effect, and a new session starts with the emulation off.
  for (const enabled of [true, false]) await session.send('Emulation.setFocusEmulationEnabled', { enabled })
}
