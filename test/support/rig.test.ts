/*
 * Checks the rig itself: that a client's page really shows on the display, and that a phone's join
 * reaches the teacher's page.
 */
import { expect, it } from './fixtures'

it('opens the client on the screen that a journey asks for', async ({ inLesson: { page }, screen }) => {
  // A shown popover lies in the top layer, above the client's ordinary content whatever its
  // z-index.
  await page.evaluate(`document.body.insertAdjacentHTML('beforeend',
    '<div popover id="probe" style="width: 100vw; height: 100vh; background: #12ab34"></div>')
    probe.showPopover()`)
  // Polls because the display can lag behind the page.
  await expect.poll(async () => (await screen.screenshot()).color(960, 540)).toBe('#12ab34')
})

it('shows an English lesson a student who joins from the phone page', async ({ rig }) => {
  const { page, button, inviteCode } = await rig.inLesson({ language: 'en' })
  await button('Close').waitFor()
  await rig.phone('Priya Nair', { join: inviteCode })
  await page.getByText('Priya Nair').waitFor()
})
