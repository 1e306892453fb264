/*
 * Measures two things in one lesson with 500 students: how far the waiting room lags behind the
 * check-ins, and how smoothly the roll call's sphere spins. The lag comes first, while the
 * students arrive. Then the roll call is opened and the two modes take turns.
 */
import { setTimeout as sleep } from 'node:timers/promises'
import { withRig } from '../../test/support/rig'
import { compare, countFrames, timed, type Figure } from './measure'

export async function measure(): Promise<Figure[]> {
  const figures: Figure[] = []
  await withRig(async rig => {
    if (process.platform === 'linux') await rig.screen()
    const { page, button, lessonId } = await rig.inLesson()

    await rig.school.control('class', { students: 500, lessonId, behaviours: [] })
    // The clock starts when the request for the class has returned, so this is just the time that
    // the page still needs to show 500.
    const lag = await timed(() =>
      page.waitForFunction(() => parseInt(document.querySelector('.checkin output')!.textContent!) >= 500),
    )
    figures.push({
      what: 'The waiting room after the last of 500 check-ins',
      measured: `${Math.round(lag)} ms behind`,
    })
    await rig.school.control('class/stop', { lessonId })

    async function chooseMode(name: string): Promise<void> {
      await page.locator('.picker').last().hover()
      await page.getByRole('menuitemradio', { name }).click()
    }
    const frames = async () => (await countFrames(page, 2000)).perSecond

    await rig.school.push(lessonId, { op: 'callwakeup' })
    // Here the samples are frames per second, so a higher ratio is better. Three rounds are
    // counted after the warm-up.
    const { ours, baseline } = await compare(
      async () => {
        await chooseMode('旋转星球')
        // The cards fly to their places first.
        await sleep(4000)
        // The button has the first name before the first spin and the second after a pause, so
        // later rounds need the other one.
        await button('开始').or(button('继续点名')).click()
        const perSecond = await frames()
        await button('暂停').click()
        await button('继续点名').waitFor()
        return perSecond
      },
      async () => {
        await chooseMode('经典点名')
        return frames()
      },
      3,
    )
    figures.push({
      what: 'Frames of the spinning sphere with 130 cards, against the roll call at rest',
      measured: `${Math.round((100 * ours) / baseline)} % (${Math.round(ours)} to ${Math.round(baseline)} a second)`,
      wanted: 'at least 80 %',
    })
  })
  return figures
}
