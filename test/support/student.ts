import type { SlideContent } from '@/shared/endpoints/presentations'
import type { CardType, TimelineCard } from '@/shared/records/student'
import type { ClientUnderTest } from './client'
import { seededLesson } from './lesson'
import { dispatchInPage, pageStore } from './page-store'
import type { School } from './school'
import { waitFor } from './waiting'

/** The lesson's teacher without a client: uploads these slides and presents them over a socket. */
export async function presentAsTeacher(
  school: School,
  slides: SlideContent[],
  { teacher = seededLesson.teacher, inviteCode = seededLesson.inviteCode } = {},
) {
  const { phone, connect, lessonId } = await school.checkIn(teacher, inviteCode)
  const line = await connect('addin')
  const deck = { title: '动量守恒', width: 960, height: 540, version: '5.0', slides }
  const { data } = await phone.post<{ id: string; slides: string[] }>('/api/v3/lesson/presentation/new', deck)
  const presentation = data.id
  const slideIds = data.slides.map(text => text.split(':')[0]!)
  line.send({ op: 'presentationcreated', lessonid: lessonId, presentation })
  line.send({ op: 'showpresentation', lessonid: lessonId, presentation, title: deck.title, slideindex: 1 })

  const slidenav = { op: 'slidenav', presentation, step: -1, total: 0, im: false }
  return {
    phone,
    line,
    lessonId,
    presentation,
    slideIds,
    /** Shows the students a slide, counted from 1. */
    show: (to: number) => line.send({ ...slidenav, to, slideid: slideIds[to - 1] }),
    sendProblem: (slide: number, limit = -1) =>
      phone.post('/api/v3/lesson/problem/unlock', { problemId: slideIds[slide - 1], limit }),
  }
}

export const cardsOf = ({ page }: ClientUnderTest) =>
  page.evaluate<TimelineCard[]>(
    `${pageStore}.then(({ state }) => JSON.parse(JSON.stringify(state.student.cards)))`,
  )

/** Selects the newest such card as soon as the student has one, and waits for its route. */
export async function openCard(
  student: ClientUnderTest,
  wanted: CardType | ((card: TimelineCard) => boolean),
): Promise<void> {
  const isWanted = typeof wanted === 'function' ? wanted : ({ type }: TimelineCard) => type === wanted
  const { index } = await waitFor(async () => (await cardsOf(student)).findLast(isWanted), 'the card')
  await dispatchInPage(student, 'student/setSlideIndex', index)
  await waitFor(async () => (await student.route()).endsWith(`/${index}`), "the card's route")
}

/** The timeline, unfolded and kept from folding by itself. */
export async function openTimeline({ page }: ClientUnderTest) {
  const navigator = page.locator('.cards-navigator')
  // Not a real hover: the column may fold just before the pointer gets there.
  await navigator.evaluate(element => element.querySelector('nav')!.dispatchEvent(new Event('mouseenter')))
  if (await navigator.locator('.unfold').isVisible()) await navigator.locator('.unfold').click()
  return page.locator('.card-timeline')
}

/** Clicks an entry of the "More" menu in the student's bar. */
export async function chooseFromMore({ button, page }: ClientUnderTest, entry: string): Promise<void> {
  await button('更多').click()
  await button(entry, page.locator('.bar-menu')).click()
}
