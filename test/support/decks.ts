import type { ClientUnderTest } from './client'

/** Opens the courseware library from the actions bar. */
export async function openLibrary({ page }: ClientUnderTest): Promise<void> {
  await page.getByRole('button', { name: /^(课件|Courseware)$/ }).click()
  await page
    .locator('.tiles')
    .getByText(/^(课件库|Slides)$/)
    .click()
  await page.locator('.deck-card').first().waitFor()
}

/** Chooses a deck in the open picker and starts its show. */
export async function showDeck({ page }: ClientUnderTest, title: string): Promise<void> {
  await page.locator('.deck-card').getByText(title, { exact: true }).dblclick()
  await page.locator('.teacher-index.lesson-qr').waitFor()
  await page.keyboard.press('Enter')
  await page.locator('.lesson-collection.full').waitFor()
}
