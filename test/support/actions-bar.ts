import { setTimeout as sleep } from 'node:timers/promises'
import type { Locator } from 'playwright-core'
import type { ClientUnderTest } from './client'
import type { Screen } from './screen'
import { waitFor } from './waiting'

/** In the screen's pixels. */
export async function centreOf(target: Locator): Promise<[x: number, y: number]> {
  await target.scrollIntoViewIfNeeded() // waits until it has stopped moving
  return target.evaluate(element => {
    const { x, y, width, height } = element.getBoundingClientRect()
    // The window manager's frame, whose lower border is as wide as the others.
    const border = (outerWidth - innerWidth) / 2
    const left = screenX + border
    const top = screenY + outerHeight - innerHeight - border
    return [(left + x + width / 2) * devicePixelRatio, (top + y + height / 2) * devicePixelRatio]
  })
}

/** With the real mouse. The page lets clicks through until it has seen the pointer, and the window for a moment longer. */
export async function clickThere(target: Locator, screen: Screen): Promise<void> {
  const centre = await centreOf(target)
  await screen.point(...centre)
  await waitFor(() => target.evaluate(element => element.matches(':hover')), 'the pointer on the button')
  await sleep(300)
  await screen.click(...centre)
}

/** Clicks a button of the actions bar's row, after revealing the bar if it hides itself. */
export async function pressBar({ page }: ClientUnderTest, name: string): Promise<void> {
  const bar = page.locator('.actions-bar')
  await bar.waitFor()
  // In one step: the handle goes when the bar docks.
  const [box] = await bar.locator('.handle').evaluateAll(handles =>
    handles.map(handle => {
      const { x, y, width, height } = handle.getBoundingClientRect()
      return { x, y, width, height }
    }),
  )
  if (box?.width) await page.mouse.move(box.x + box.width / 2, box.y + box.height / 2)
  await bar.getByRole('button', { name, exact: true }).click()
}

/** Like `pressBar`, with the real mouse. The window must cover the screen. */
export async function clickBar({ page }: ClientUnderTest, name: string, screen: Screen): Promise<void> {
  const button = page.locator('.actions-bar').getByRole('button', { name, exact: true })
  const { x, bottom } = await page.evaluate(() => ({
    x: (innerWidth / 2) * devicePixelRatio,
    bottom: innerHeight * devicePixelRatio,
  }))
  await waitFor(async () => {
    await screen.point(x, bottom - 10)
    await screen.point(x, bottom - 14)
    return button.isVisible()
  }, 'the actions bar')
  await clickThere(button, screen)
}

/**
 * Opens a menu of the actions bar and clicks one of its tiles. Pass `screen` over an add-in's show in real windows:
 * there the bar follows the real mouse.
 */
export async function useTile(
  client: ClientUnderTest,
  menu: string,
  tile: string,
  screen?: Screen,
): Promise<void> {
  const openMenu = client.page.locator('.bar-menu')
  // The last one may still be closing.
  await openMenu.waitFor({ state: 'detached' })
  await (screen ? clickBar(client, menu, screen) : pressBar(client, menu))
  const button = openMenu.getByRole('button', { name: tile, exact: true })
  await (screen ? clickThere(button, screen) : button.click())
}
