import type { Page } from 'playwright-core'
import { deployment } from '@/shared/deployment'
import { Rig } from '../../test/support/rig'
import { openTimeline, presentAsTeacher } from '../../test/support/student'
import { compare, type Bench, type Figure } from './measure'

const cardsPerRound = 5
const slides = Array.from({ length: 50 }, () => ({ cover: deployment.slidePlaceholder }))

/** Two students follow two lessons, one short and one long, with the timeline unfolded. */
export async function measure({ service }: Bench): Promise<Figure[]> {
  const rig = new Rig(service, reason => {
    throw new Error(reason)
  })
  try {
    const long = await follower(rig, 2000, { teacher: '陈志远', inviteCode: 'WL7A2' })
    const short = await follower(rig, 20, { teacher: '林晓燕', inviteCode: 'GS8E6' })
    const { ours, baseline } = await compare(long, short, 5)
    return [
      {
        what: 'Main-thread time for a new slide card on a timeline of 2,000, against one of 20 to 50',
        measured: `${(ours / baseline).toFixed(2)} times (${ours.toFixed(1)} to ${baseline.toFixed(1)} ms)`,
        wanted: 'at most 2 times',
      },
    ]
  } finally {
    await rig.stop()
  }
}

/** Returns a function that shows a few more slides, and measures what each costs the student's page. */
async function follower(rig: Rig, cards: number, lesson: { teacher: string; inviteCode: string }) {
  const { show, line } = await presentAsTeacher(rig.school, slides, lesson)
  // The lesson's start and the presentation's are cards too.
  let count = 2
  const showNext = () => show((count++ % slides.length) + 1)
  while (count < cards) showNext()
  line.send({ op: 'fetchtimeline', msgid: 1 })
  await line.next('fetchtimeline')

  const client = await rig.asStudent({ inviteCode: lesson.inviteCode })
  const timeline = await openTimeline(client)
  const busyTime = await taskClock(client.page)

  return async () => {
    const before = await busyTime()
    for (let n = 0; n < cardsPerRound; n++) {
      showNext()
      await timeline.locator(`[data-index="${count - 1}"] [aria-current=true] .showing`).waitFor()
    }
    return ((await busyTime()) - before) / cardsPerRound
  }
}

/** The processor time that the page's main thread has used, in milliseconds. */
async function taskClock(page: Page): Promise<() => Promise<number>> {
  const devtools = await page.context().newCDPSession(page)
  await devtools.send('Performance.enable', { timeDomain: 'threadTicks' })
  return async () => {
    const { metrics } = await devtools.send('Performance.getMetrics')
    return 1000 * metrics.find(({ name }) => name === 'TaskDuration')!.value
  }
}
