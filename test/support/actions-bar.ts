import type { ClientUnderTest } from './client'

/** Clicks a button of the actions bar's row, after revealing the bar if it hides itself. */
export async function pressBar({ page }: ClientUnderTest, name: string): Promise<void> {
  const bar = page.locator('.actions-bar')
  await bar.waitFor()
  const [handle] = await bar.locator('.handle').all()
  const box = await handle?.boundingBox()
  if (box) await page.mouse.move(box.x + box.width / 2, box.y + box.height / 2)
  await bar.getByRole('button', { name, exact: true }).click()
}

/** Opens a menu of the actions bar and clicks one of its tiles. */
export async function useTile(client: ClientUnderTest, menu: string, tile: string): Promise<void> {
  const openMenu = client.page.locator('.bar-menu')
  // The last one may still be closing.
  await openMenu.waitFor({ state: 'detached' })
  await pressBar(client, menu)
  await openMenu.getByRole('button', { name: tile, exact: true }).click()
}
