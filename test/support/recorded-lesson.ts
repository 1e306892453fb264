import { hosts } from '../../service/core/address'
import type { Reservation } from '../../src/shared/records/reservation'
import type { ClientUnderTest } from './client'
import { School, type LessonState } from './school'
import { waitFor } from './waiting'

interface Playback {
  pushes: { seconds: number; key?: string }[]
  originFiles: { key: string }[]
}
/** What the service has of a lesson's recordings. */
export const playbackOf = async (school: School, lessonId: string) =>
  (await school.console.get(`/_control/playback?lessonId=${lessonId}`)) as unknown as Playback

/** The address of a push's file, once the push has ended. */
export async function recordingOf({ service }: ClientUnderTest, lessonId: string, push = 0): Promise<string> {
  const school = new School(service)
  const key = await waitFor(async () => (await playbackOf(school, lessonId)).pushes[push]?.key, 'a recording')
  return `${service.address}/_host/${hosts.files}/${key}`
}

/** Turns 林晓燕's next booked lesson into one with a meeting on the free account, which the client records. Returns its title. */
export async function bookFreeMeeting(school: School): Promise<string> {
  const teacher = await school.phoneOf('林晓燕')
  const list = await teacher.get<{ reservationList: Reservation[] }>('/api/v3/reservation/lesson/list')
  const accounts = await teacher.get<{ bindList: { openId: string }[] }>(
    '/api/v3/lesson/meeting/tencent/check-bind',
  )
  const next = list.data.reservationList[0]!
  const meetingOpenId = accounts.data.bindList[1]!.openId
  await teacher.post('/api/v3/reservation/lesson/change', {
    ...next,
    reservationId: next.id,
    meetingType: 1,
    meetingOpenId,
  })
  return next.title
}

/** Begins that lesson from the home page, and waits until the client records its screen. */
export async function beginRecordedLesson(client: ClientUnderTest, title: string): Promise<LessonState> {
  await client.page.locator('.begin').first().click()
  await agreeToRecording(client)
  return (await new School(client.service).lessons()).findLast(lesson => lesson.title === title)!
}

export async function agreeToRecording({ page, button }: ClientUnderTest): Promise<void> {
  const question = page.getByText('当前为腾讯会议免费版账号')
  const onWeakComputer = button('仍要录制')
  await question.or(onWeakComputer).waitFor()
  if (await onWeakComputer.isVisible()) await onWeakComputer.click()
  await button('确认').click()
  await page.getByText('屏幕录制中').waitFor({ state: 'attached' })
}
