import { CardType } from '@/shared/records/student'
import { clickThere, useTile } from '../support/actions-bar'
import type { Show } from '../support/addin'
import { blackboardOf } from '../support/blackboard'
import type { ClientUnderTest } from '../support/client'
import { expect } from '../support/fixtures'
import { inkAt } from '../support/ink'
import { pageStore } from '../support/page-store'
import { sendProblem } from '../support/problems'
import type { School } from '../support/school'
import type { Screen } from '../support/screen'
import { openCard } from '../support/student'

/** The others of a class of 80. They do by themselves whatever a class does, or only these things. */
export const letClassIn = (school: School, lessonId: string, behaviours?: string[]) =>
  school.control('class', { students: 79, lessonId, behaviours })

/** The teacher sends a problem, and its result counts the student and the whole class. */
export async function answerProblem(
  teacher: ClientUnderTest & Show,
  student: ClientUnderTest,
  slide: number,
): Promise<void> {
  const problem = await sendProblem(teacher, slide)
  await openCard(student, card => card.type === CardType.PROBLEM && card.problemID === problem)
  await student.button('B').click()
  await student.button('提交答案').click()
  await teacher.button('作答情况').click()
  await teacher.page.getByText('已提交:80/80').waitFor()
}

/** Turns danmu on, and what the student writes flies over the teacher's screen. */
export async function exchangeDanmu(
  teacher: ClientUnderTest,
  student: ClientUnderTest,
  screen: Screen,
): Promise<void> {
  await useTile(teacher, '课堂互动', '弹幕', screen)
  // Not with the page's own mouse: between its press and release, the real one's late moves would drag the panel.
  await clickThere(teacher.page.getByRole('switch', { name: '弹幕已关闭' }), screen)
  const overlay = await teacher.window('#/danmulive')
  await overlay.getByText('老师已开启弹幕').waitFor()
  await student.page.getByPlaceholder('请输入(最多50个字)').fill('弹簧会停吗')
  await student.page.keyboard.press('Enter')
  await overlay.getByText('弹簧会停吗').waitFor()
  // The panel covers the bottom of the slides.
  await student.button('关闭', student.page.locator('.lesson-danmus')).click()
}

/** The student sees the line that the teacher draws on the blackboard. */
export async function writeOnBlackboard(
  teacher: ClientUnderTest,
  student: ClientUnderTest,
  screen: Screen,
): Promise<void> {
  await useTile(teacher, '课堂互动', '板书', screen)
  await blackboardOf(teacher).shows('1/1')
  await screen.drag([500, 500], [900, 500])
  await openCard(student, CardType.BOARD)
  await expect.poll(() => inkAt(blackboardOf(student).canvas, [700, 500])).toEqual(['#000000'])
}

/** The sign-in, settings, the pens' views and the last message of each kind outlive a lesson. */
const lasting = new Set([
  ...['auth', 'role', 'normalSet', 'hasOpenedCourseware', 'allPresentation', 'lessonTitleInfo', 'device'],
  ...['live', 'meetingSDK', 'addinMsg', 'addinReceiveMsg', 'socketMsg', 'danmu', 'visibleEmoji'],
])

/** What the page's store holds of lessons. */
export async function lessonState({ page }: ClientUnderTest) {
  const state = await page.evaluate<object>(
    `${pageStore}.then(({ state }) => JSON.parse(JSON.stringify(state)))`,
  )
  return Object.fromEntries(Object.entries(state).filter(([key]) => !lasting.has(key)))
}

/** The routes of the open windows. */
export const windowsOf = (client: ClientUnderTest) =>
  client
    .pages()
    .flatMap(page => /#\/([\w-]+)/.exec(page.url())?.[1] ?? [])
    .sort()
