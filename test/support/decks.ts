import { useTile } from './actions-bar'
import type { ClientUnderTest } from './client'

/** Opens the courseware library from the actions bar. */
export async function openLibrary(client: ClientUnderTest): Promise<void> {
  await useTile(client, '课件', '课件库')
  await client.page.locator('.deck-card').first().waitFor()
}

/** Chooses a deck in the open picker and starts its show. */
export async function showDeck({ page }: ClientUnderTest, title: string): Promise<void> {
  await page.locator('.deck-card').getByText(title, { exact: true }).dblclick()
  await page.locator('.teacher-index.lesson-qr').waitFor()
  await page.keyboard.press('Enter')
  await page.locator('.lesson-collection.full').waitFor()
}
