import { clickBar } from '../../test/support/actions-bar'
import type { ClientUnderTest } from '../../test/support/client'
import { waitForTimeline } from '../../test/support/lesson'
import { stateInPage } from '../../test/support/page-store'
import { playbackOf } from '../../test/support/recorded-lesson'
import { waitFor } from '../../test/support/waiting'
import { pressTile, pressUntil } from './activities'
import { people, type RunningLesson, type Stage } from './stage'

interface Reservation {
  courseId: number
  classroomId: number
}

/** Books a lesson with a meeting on the teacher's free account, whose lessons the client records. */
async function bookLesson({ rig: { school } }: Stage, title: string): Promise<string> {
  const phone = await school.phoneOf(people.teacher)
  const list = await phone.get<{ reservationList: Reservation[] }>('/api/v3/reservation/lesson/list')
  const accounts = await phone.get<{ bindList: { openId: string }[] }>(
    '/api/v3/lesson/meeting/tencent/check-bind',
  )
  const { courseId, classroomId } = list.data.reservationList.at(-1)!
  const { data } = await phone.post<{ meetingCode: string }>('/api/v3/reservation/lesson/change', {
    courseId,
    classroomId,
    title,
    reservationStartLessonTime: Date.now() + 60_000,
    meetingType: 1,
    meetingOpenId: accounts.data.bindList[1]!.openId,
  })
  return data.meetingCode
}

/** The home page reads its lists when it opens. */
async function refreshHome({ teacher }: Stage): Promise<void> {
  await teacher.open('/nonsupport')
  await teacher.button('返回').waitFor()
  await teacher.open('/index')
}

export async function joinLesson(student: ClientUnderTest, inviteCode: string): Promise<void> {
  const dialog = student.page.locator('dialog.join-class')
  if (!(await dialog.isVisible())) await student.button('加入课堂').click()
  await dialog.locator('input').fill(inviteCode)
  // A refused call only shows a message.
  await pressUntil(
    async () => student.route().startsWith('#/student'),
    () => student.page.keyboard.press('Enter'),
  )
  await waitForTimeline(student)
}

/** From the home page to a recorded lesson with all of its students, over the add-in's show. */
export async function startLesson(stage: Stage, number: number): Promise<RunningLesson> {
  const { teacher, student, rig, students, addin } = stage
  const title = `第${number}讲`
  const code = await bookLesson(stage, title)
  await refreshHome(stage)
  const card = teacher.page
    .getByRole('listitem')
    .filter({ hasText: code.replace(/(...)(...)/, '$1-$2-') })
    .last()
  await card.locator('.begin').click()
  await teacher.button('确认').click()
  await teacher.page.getByText('屏幕录制中').waitFor({ state: 'attached' })
  const recording = { from: Date.now(), to: 0, gaps: 5 }
  const {
    id: lessonId,
    inviteCode,
    classroom,
  } = (await rig.school.lessons()).findLast(lesson => lesson.title === title)!

  // Before the class, which would take the student's place.
  await joinLesson(student, inviteCode)
  await rig.school.control('class', {
    students: students - 1,
    lessonId,
    behaviours: ['answering', 'commenting', 'posting', 'reacting'],
    danmuPause: 120_000,
  })
  await addin.until(state => state.lessonId === lessonId)
  await addin.startShow()
  return {
    lessonId,
    inviteCode,
    title,
    isFirst: number === 1,
    isSpared: false,
    classroom,
    answers: new Map(),
    strokes: [],
    posts: [],
    recording,
  }
}

/** Ends the recording too, because a lesson has either the one or the other live. */
export async function endMeeting(stage: Stage, lesson: RunningLesson): Promise<void> {
  const { rig, teacher } = stage
  await pressUntil(
    async () => !(await stateInPage(teacher, 'enableTXMeet')),
    async () => {
      await pressTile(stage, '结束腾讯会议')
      await teacher.button('确认').click()
    },
  )
  await teacher.page.getByText('屏幕录制中').waitFor({ state: 'detached' })
  lesson.recording.to = Date.now()
  lesson.recording.pushes = (await playbackOf(rig.school, lesson.lessonId)).pushes.length
}

/** The client has an open lesson socket. */
export const isPresenting = async ({ rig }: Stage, { lessonId }: RunningLesson) =>
  (await rig.school.connected(lessonId, 'addin')).length > 0

/** From anywhere, by the lesson's card on the home page. A refused call can hide the card or turn the teacher away. */
export const enterAgain = (stage: Stage, lesson: RunningLesson) =>
  pressUntil(
    () => isPresenting(stage, lesson),
    async () => {
      await refreshHome(stage)
      const card = stage.teacher.page.getByRole('listitem').filter({ hasText: lesson.classroom })
      await card.first().click({ timeout: 5000 })
    },
  )

/** Ends the lesson from the bar. If the service refuses it, the client goes home and the teacher tries again. */
export async function endLesson(stage: Stage, lesson: RunningLesson): Promise<void> {
  const { teacher, student, screen, rig } = stage
  const hasEnded = async () => (await rig.school.lesson(lesson.lessonId)).endedAt !== null
  while (!(await hasEnded())) {
    if (teacher.route().startsWith('#/index')) await enterAgain(stage, lesson)
    const confirm = teacher.button('结束授课', teacher.page.locator('dialog'))
    await pressUntil(
      () => confirm.isVisible(),
      () => clickBar(teacher, '结束授课', screen),
    )
    await confirm.click()
    await waitFor(() => teacher.route().startsWith('#/index'), 'the home page')
  }
  await student.page.getByText('下课啦！').first().waitFor({ state: 'attached' })
  await student.button('关闭', student.page.locator('.student-index > :first-child')).click()
  await waitFor(() => student.route().startsWith('#/index'), "the student's home page")
}
