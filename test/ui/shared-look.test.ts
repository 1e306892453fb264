import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { startClient, type ClientUnderTest } from '../support/client'

let client: ClientUnderTest
let page: Page

beforeAll(async () => {
  client = await startClient()
  page = client.page
  await client.openGallery()
})
afterAll(() => client?.stop())

const button = (name: string, on = page) => on.getByRole('button', { name, exact: true })

it('lets nothing but its own buttons close a dialog, and gives the focus back', async () => {
  const opener = button('showCancel, showClose')
  await opener.press('Enter')
  const dialog = page.getByRole('alertdialog')
  // Twice, because the browser lets a page refuse only the first Escape.
  for (const key of ['Enter', 'Escape', 'Escape']) await page.keyboard.press(key)
  await page.mouse.click(5, 300)
  await page.keyboard.press('Escape')
  expect(await dialog.isVisible()).toBe(true)

  await dialog.getByRole('button', { name: '取消' }).press('Enter')
  expect(await dialog.count()).toBe(0)
  expect(await page.locator(':focus').innerText()).toBe('showCancel, showClose')
})

it('shows every window in the language that one of them chooses', async () => {
  await page.evaluate(`bridge.send('index-open-setting', { router: 'gallery', query: { from: 'test' } })`)
  const settings = await client.window('#/gallery?')
  await button('English', settings).click()
  for (const each of [page, settings]) await button('Cancel', each).first().waitFor()
  await button('中文').click()
  for (const each of [page, settings]) await button('取消', each).first().waitFor()
})

it('fills the work area from the title bar, and gives the room back', async () => {
  const width = () => page.evaluate<number>('innerWidth')
  const before = await width()
  await button('最大化').nth(1).click()
  await expect.poll(width).toBeGreaterThan(before)
  await button('还原').first().click()
  await expect.poll(width).toBe(before)
})
