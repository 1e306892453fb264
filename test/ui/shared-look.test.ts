/*
 * Checks in the gallery page what the windows have in common: dialogs, language, title bar and
 * pop-ups. The tests work with keys and clicks, then look at what is visible, where the focus is,
 * or how wide the window has become.
 */
import { expect, it } from '../support/fixtures'

it('lets nothing but its own buttons close a dialog, and gives the focus back', async ({ client }) => {
  const { page, button } = client
  await client.open('/gallery')
  const opener = button('showCancel, showClose')
  // Pressing a key on the button also focuses it, which is what the last line relies on.
  await opener.press('Enter')
  const dialog = page.getByRole('alertdialog')
  // Twice, because the browser lets a page refuse only the first Escape.
  for (const key of ['Enter', 'Escape', 'Escape']) await page.keyboard.press(key)
  // Near the window's left edge, beside the dialog; Escape is then tried once more.
  await page.mouse.click(5, 300)
  await page.keyboard.press('Escape')
  expect(await dialog.isVisible()).toBe(true)

  await dialog.getByRole('button', { name: '取消' }).press('Enter')
  // `count` does not wait, so the dialog has to be gone by now.
  expect(await dialog.count()).toBe(0)
  expect(await page.locator(':focus').innerText()).toBe('showCancel, showClose')
})

it('shows every window in the language that one of them chooses', async ({ client }) => {
  const { page, button } = client
  await client.open('/gallery')
  // The query gives the second window an address of its own, by which it is found below.
  await client.send('index-open-setting', { router: 'gallery', query: { from: 'test' } })
  const settings = await client.window('#/gallery?')
  await button('English', settings).click()
  for (const each of [page, settings]) await button('Cancel', each).first().waitFor()
  // Switched back from the other window, so that the change is seen to travel both ways.
  await button('中文').click()
  for (const each of [page, settings]) await button('取消', each).first().waitFor()
})

it('maximizes from the title bar, and restores the size', async ({ client }) => {
  const { page, button } = client
  await client.open('/gallery')
  const width = () => page.evaluate<number>('innerWidth')
  await button('最大化').nth(1).waitFor()
  const before = await width()
  await button('最大化').nth(1).click()
  await expect.poll(width).toBeGreaterThan(before)
  await button('还原').first().click()
  // Windows resize with a delay, hence the polling; the width must return exactly.
  await expect.poll(width).toBe(before)
})

it('shows the kit’s pop-ups inside a dialog, where Escape closes them first', async ({ client }) => {
  const { page, button } = client
  await client.open('/gallery')
  await button('pop-ups').click()
  const dialog = page.getByRole('dialog', { name: 'Pop-ups' })
  await dialog.locator('.el-select').click()
  // Searched within the dialog, so a list attached elsewhere in the page would not be found.
  await dialog.getByRole('option', { name: 'C' }).click()
  expect(await dialog.locator('.el-select').innerText()).toBe('C')

  await dialog.getByPlaceholder('date').click()
  await dialog.locator('.el-date-table').waitFor()
  // The first Escape belongs to the open calendar and must leave the dialog; only the second
  // closes it.
  await page.keyboard.press('Escape')
  await dialog.locator('.el-date-table').waitFor({ state: 'hidden' })
  expect(await dialog.isVisible()).toBe(true)
  await page.keyboard.press('Escape')
  await dialog.waitFor({ state: 'detached' })
})
