import type { Locator } from 'playwright-core'
import type { ClientUnderTest } from '../support/client'
import type { Screen } from '../support/screen'
import { waitFor } from '../support/waiting'

/** Clicks a tile of the interaction menu with the real mouse, which the bar over a slide show follows. */
export async function clickTile(
  { page, button }: ClientUnderTest,
  screen: Screen,
  name: string,
): Promise<void> {
  async function centreOf(target: Locator): Promise<[x: number, y: number]> {
    await target.scrollIntoViewIfNeeded() // waits until it has stopped moving
    const { x, y, width, height } = (await target.boundingBox())!
    return [x + width / 2, y + height / 2]
  }
  const menuButton = button('课堂互动')
  await waitFor(async () => {
    await screen.point(960, 1070)
    await screen.point(960, 1066)
    return menuButton.isVisible()
  }, 'the actions bar')
  for (const target of [menuButton, button(name, page.locator('.bar-menu'))]) {
    await screen.click(...(await centreOf(target)))
  }
}
