import type { Page } from 'playwright-core'
import { deployment } from '@/shared/deployment'
import { Rig } from '../../test/support/rig'
import { openTimeline, presentAsTeacher } from '../../test/support/student'
import { compare, taskClock, type Bench, type Figure } from './measure'

const cardsPerRound = 5
const slides = Array.from({ length: 50 }, () => ({ cover: deployment.slidePlaceholder }))

/** Two students follow two lessons, one short and one long, with the timeline unfolded. */
export async function measure({ service }: Bench): Promise<Figure[]> {
  const rig = new Rig(service)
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
  await openTimeline(client)
  let onShown = () => {}
  await watchCards(client.page, () => onShown())
  const busyTime = await taskClock(client.page)

  return async () => {
    const before = await busyTime()
    for (let n = 0; n < cardsPerRound; n++) {
      const shown = new Promise<void>(resolve => (onShown = resolve))
      showNext()
      await shown
    }
    return ((await busyTime()) - before) / cardsPerRound
  }
}

/**
 * Calls `report` once a new card is painted as the selected and current one. The page tells, because a locator
 * polls on the very thread that is measured.
 */
async function watchCards(page: Page, report: () => void): Promise<void> {
  await page.exposeFunction('reportCard', report)
  await page.evaluate(`{
    const timeline = document.querySelector('.card-timeline')
    const current = () => timeline.querySelector('[aria-current=true] .showing')
    let last = current()
    new MutationObserver(() => {
      const badge = current()
      if (!badge || badge === last) return
      last = badge
      requestAnimationFrame(() => setTimeout(reportCard))
    }).observe(timeline, { childList: true, subtree: true })
  }`)
}
