/*
 * Plays a race on simulated answer devices: the test posts student numbers to the devices' port as
 * if buttons were pressed and reads the winner from the banner.
 */
import { freePort } from '../../scripts/launch'
import { simulatedDevices } from '../../scripts/simulated-devices'
import { useTile } from '../support/actions-bar'
import { expect, it } from '../support/fixtures'
import { stateInPage } from '../support/page-store'

/** Only the first of them checks in, and the last is in another class. */
const numbers = { 王梓涵: '20241006', 李沐阳: '20241007', 陌生人: '99999999' }

it('a race on the answer devices is won by the first student who presses, with or without a phone', async ({
  rig,
  school,
}) => {
  const port = await freePort()
  const env = { ...simulatedDevices(), SIMULATED_CLICKERS_PORT: String(port) }
  const client = await rig.inLesson({ env })
  const { page, inviteCode } = client
  await school.checkIn('王梓涵', inviteCode)
  // The expression is evaluated in the page, so the number is written into its text.
  const isPresent = `members.some(({ schoolNumber }) => schoolNumber === '${numbers.王梓涵}')`
  await expect.poll(() => stateInPage(client, isPresent)).toBe(true)
  // Gives the HTTP status, or undefined while nothing listens on the port, so a poll can simply
  // try again.
  const press = async (name: keyof typeof numbers) => {
    const body = numbers[name]
    const reply = await fetch(`http://127.0.0.1:${port}`, { method: 'POST', body }).catch(() => undefined)
    return reply?.status
  }

  await useTile(client, '课堂互动', '抢答')
  await page.locator('.rush .start').click()
  await page.getByText('抢答中').waitFor()
  await expect.poll(() => press('陌生人')).toBe(200)
  // The stranger pressed first but is not in this class. This student comes next and wins without
  // having checked in, ahead of one who has.
  await press('李沐阳')
  await press('王梓涵')
  await page.locator('.rush .banner').getByText('李沐阳').waitFor()

  await page.locator('.rush .close').click()
  // Once the race is closed, a press must be turned away.
  await expect.poll(() => press('王梓涵')).toBe(503)
})
