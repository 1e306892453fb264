import type { ClientUnderTest } from './client'
import { pageStore } from './page-store'
import { School } from './school'
import { waitFor } from './waiting'

/** A running lesson of the seeded school. The colleague may teach it too. */
export const seededLesson = { inviteCode: 'WL7A2', teacher: '陈志远', colleague: '赵敏', student: '王梓涵' }

export interface Lesson {
  lessonId: string
  inviteCode: string
}

/** Enters a running lesson by its card on the home page, and waits until the client is its presenter. */
export async function enterLesson(
  client: ClientUnderTest,
  inviteCode = seededLesson.inviteCode,
): Promise<Lesson> {
  const school = new School(client.service)
  const { id: lessonId, classroom } = await school.lesson(inviteCode)
  await client.open('/index')
  await client.page.getByRole('listitem').filter({ hasText: classroom }).first().click()
  // What was on the projector before a restart may cover it at once.
  await client.page.getByText(inviteCode).first().waitFor({ state: 'attached' })
  await waitFor(async () => (await school.connected(lessonId, 'addin')).length > 0, 'the lesson socket')
  // The last thing that the page adds to the lesson's record. It would overwrite what a journey writes there.
  const isComplete = `${pageStore}.then(({ state: { classroom, university } }) =>
    Boolean(classroom.name) && (!classroom.pro || Boolean(university?.universityName)))`
  await waitFor(() => client.page.evaluate(isComplete), "the lesson's university")
  return { lessonId, inviteCode }
}

/** Attends a running lesson by its card on the home page, and waits until the lesson's history is shown. */
export async function attendLesson(
  client: ClientUnderTest,
  inviteCode = seededLesson.inviteCode,
): Promise<Lesson> {
  const { id: lessonId, classroom } = await new School(client.service).lesson(inviteCode)
  await client.page.getByRole('listitem').filter({ hasText: classroom }).first().click()
  await waitForTimeline(client)
  return { lessonId, inviteCode }
}

/** Waits until the student's page has built the history and made its first selection. */
export const waitForTimeline = ({ page }: ClientUnderTest) =>
  page.locator('.student-index[aria-busy=false]').waitFor()
