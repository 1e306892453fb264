/*
 * Gives the main window contradictory orders in quick succession and checks where it comes to
 * rest. An order can arrive while the change to full screen is still going on, and the last one
 * has to win. The outcome is read from a pixel of the screen and from the page's width, not from
 * what the client says of itself.
 */
import { setTimeout as sleep } from 'node:timers/promises'
import { expect, it } from '../support/fixtures'

it('on macOS the main window ends up where it was last asked to go, however long full screen takes', async ({
  rig,
}) => {
  const screen = await rig.screen()
  // The add-in keeps the client in the background when its window is closed.
  const client = await rig.signedIn({ env: { LUMORA_PLATFORM: 'darwin' }, args: ['from=macAddin'] })
  const isSeen = async () => (await screen.screenshot()).color(960, 300) === '#ffffff'
  const fillsScreen = () => client.page.evaluate('innerWidth === screen.width')
  async function fillScreen(): Promise<void> {
    await client.send('show-main-win')
    await client.send('toggle-full-screen', true)
    await expect.poll(fillsScreen).toBe(true)
  }

  // One show ends, and the next begins.
  await fillScreen()
  await client.send('toggle-full-screen', false)
  await client.send('toggle-full-screen', true)
  // The window fills the screen from before, so a poll without this pause could pass before either
  // order had taken effect.
  await sleep(2000)
  await expect.poll(fillsScreen).toBe(true)

  await client.send('win-close', {})
  await client.send('show-main-win')
  await sleep(2000)
  await expect.poll(isSeen).toBe(true)

  await client.send('toggle-full-screen', true)
  await client.send('win-minimize')
  await expect.poll(isSeen).toBe(false)

  await fillScreen()
  await client.send('toggle-full-screen', false)
  await client.send('mac-main-show')
  await sleep(2000)
  await expect.poll(fillsScreen).toBe(true)
  await client.send('mac-show-finished', { minimize: false })
  await expect.poll(fillsScreen).toBe(false)

  await fillScreen()
  await client.send('win-close', {})
  await sleep(2000)
  // A single look after the pause is meant to find a window that has come back after it was
  // closed.
  expect(await isSeen()).toBe(false)
})
