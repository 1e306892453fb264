import { setTimeout as sleep } from 'node:timers/promises'
import type { Page } from 'playwright-core'
import { useTile } from '../../test/support/actions-bar'
import { cameraArgs } from '../../test/support/media'
import { showPdf } from '../../test/support/slides'
import { inNewClient } from './lesson-client'
import { compare, ratio, type Bench, type Figure } from './measure'

/** Longer than the figure's longest rest, so that each sample has a movement in it. */
const sample = 65_000

/** Takes seven minutes: a lesson that shows a slide, with the companion listening and without it. */
export async function measure({ service }: Bench): Promise<Figure[]> {
  const args = await cameraArgs('red', { silent: true })
  const idle = await inNewClient(service, async client => {
    const { page, button } = client
    await showPdf(client)

    async function withCompanion(): Promise<number> {
      await useTile(client, '课堂互动', 'AIVesko')
      await page.mouse.move(600, 300)
      // The greeting, the microphone's test and the way to the edge.
      await sleep(50_000)
      const used = await processorTimeOfPage(page)
      await page.locator('.lecture-assistant-standby-mode .still').hover({ position: { x: 30, y: 50 } })
      await button('关闭', page.locator('.lecture-assistant-menus')).click()
      await button('关闭', page.locator('.lecture-float-confirm')).click()
      await page.locator('.lecture-float-layer').waitFor({ state: 'detached' })
      return used
    }

    return compare(withCompanion, () => processorTimeOfPage(page), 2)
  }, { args })
  return [
    {
      what: 'Processor time of the lesson page with an idle companion, against the same page without it',
      measured: ratio(idle),
      wanted: 'at most 1.2 times',
    },
  ]
}

/** Of the page's process during one sample, in milliseconds. */
async function processorTimeOfPage(page: Page): Promise<number> {
  const devtools = await page.context().newCDPSession(page)
  await devtools.send('Performance.enable')
  const read = async () => {
    const { metrics } = await devtools.send('Performance.getMetrics')
    return 1000 * metrics.find(({ name }) => name === 'ProcessTime')!.value
  }
  const before = await read()
  await sleep(sample)
  const used = (await read()) - before
  await devtools.detach()
  return used
}
