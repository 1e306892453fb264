import { setTimeout as sleep } from 'node:timers/promises'
import type { Page } from 'playwright-core'
import { useTile } from '../../test/support/actions-bar'
import { cameraArgs } from '../../test/support/media'
import { showPdf } from '../../test/support/slides'
import { inNewClient, type Client } from './lesson-client'
import { compare, ratio, type Bench, type Figure } from './measure'

/** Longer than the figure's longest rest, so that it moves in each sample. */
const sample = 65_000

/** Takes ten minutes: a lesson page that shows a slide, with a companion that hears nothing and without one. */
export async function measure({ service }: Bench): Promise<Figure[]> {
  const args = await cameraArgs('red', { silent: true })
  const measureBoth = (client: Client) =>
    compare(
      () => withCompanion(client),
      () => processorTimeOfPage(client.page),
      3,
    )
  const idle = await inNewClient(service, client => showPdf(client).then(() => measureBoth(client)), { args })
  return [
    {
      what: 'Processor time of the lesson page with an idle companion, against the same page without it',
      measured: ratio(idle),
      wanted: 'at most 1.2 times',
    },
  ]
}

async function withCompanion(client: Client): Promise<number> {
  const { page, button } = client
  await useTile(client, '课堂互动', 'AIVesko')
  // It asks for another microphone after half a minute of silence.
  await page.getByText('切换话筒', { exact: true }).waitFor({ timeout: 60_000 })
  await button('关闭', page.locator('.guidance-bubble')).click()
  await page.mouse.move(600, 300)
  const figure = page.locator('.lecture-assistant-standby-mode .still')
  await figure.waitFor()
  // It is idle once it has slipped to the edge.
  await figure.evaluate(element => Promise.all(element.getAnimations().map(({ finished }) => finished)))
  const used = await processorTimeOfPage(page)

  await figure.hover({ position: { x: 30, y: 50 } })
  await page.locator('.lecture-float-layer .logo').hover()
  await button('关闭', page.locator('.lecture-assistant-menus')).click()
  await button('关闭', page.locator('.lecture-float-confirm')).click()
  await page.locator('.lecture-float-layer').waitFor({ state: 'detached' })
  return used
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
