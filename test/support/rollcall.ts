import { setTimeout as sleep } from 'node:timers/promises'
import type { Page } from 'playwright-core'

/** The main button ignores a second press for this long. */
const toggleLock = 500

/** Starts the shuffle of the open roll call and stops it at a student. */
export async function callOne(page: Page): Promise<void> {
  await page.getByRole('button', { name: /^(开始|继续点名)$/ }).click()
  await sleep(toggleLock)
  await page.getByRole('button', { name: '暂停' }).click()
  await page.getByRole('button', { name: '继续点名' }).waitFor()
}
