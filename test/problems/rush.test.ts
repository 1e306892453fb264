import { freePort } from '../../scripts/launch'
import { simulatedDevices } from '../../scripts/simulated-devices'
import { useTile } from '../support/actions-bar'
import { expect, it } from '../support/fixtures'
import { stateInPage } from '../support/page-store'

it('a race on the answer devices is won by the first student who presses', async ({ rig, school }) => {
  const port = await freePort()
  const env = { ...simulatedDevices(), SIMULATED_CLICKERS_PORT: String(port) }
  const client = await rig.inLesson({ env })
  const { page, inviteCode } = client
  await school.checkIn('王梓涵', inviteCode)
  await school.checkIn('李沐阳', inviteCode)
  const numberOf = (name: string) =>
    stateInPage(client, `members.find(({ name }) => name === '${name}')?.schoolNumber ?? null`)
  await expect.poll(() => numberOf('李沐阳')).toBeTruthy()
  const press = async (name: string) => {
    const body = String(await numberOf(name))
    const reply = await fetch(`http://127.0.0.1:${port}`, { method: 'POST', body }).catch(() => undefined)
    return reply?.status
  }

  await useTile(client, '课堂互动', '抢答')
  await page.locator('.rush .start').click()
  await page.getByText('抢答中').waitFor()
  await expect.poll(() => press('李沐阳')).toBe(200)
  await press('王梓涵')
  await page.locator('.rush .banner').getByText('李沐阳').waitFor()

  await page.locator('.rush .close').click()
  await expect.poll(() => press('王梓涵')).toBe(503)
})
