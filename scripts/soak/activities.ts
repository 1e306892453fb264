import { setTimeout as sleep } from 'node:timers/promises'
import type { Locator } from 'playwright-core'
import { CardType } from '@/shared/records/student'
import { clickBar, clickThere, useTile } from '../../test/support/actions-bar'
import { slideNumbers } from '../../test/support/addin'
import { chooseFromMore, openCard } from '../../test/support/student'
import { openVideoDialog, readyVideoDialog } from '../../test/support/video-live'
import { waitFor } from '../../test/support/waiting'
import type { RunningLesson, Stage } from './stage'

export type Activity = (stage: Stage, lesson: RunningLesson) => Promise<void>

const problem =
  (slide: number): Activity =>
  async (stage, lesson) => {
    const { teacher, student, addin, students } = stage
    const id = await addin.goTo(slide)
    // Either may have been done before a fault.
    const [send, result] = [teacher.button('发送题目'), teacher.button('作答情况')]
    await send.or(result).waitFor()
    const limits = teacher.page.locator('.problem-select-time')
    await pressUntil(
      async () => (await limits.isHidden()) && (await result.isVisible()),
      async () => {
        if (await limits.isHidden()) await send.click()
        await teacher.button('不限时', limits).click()
        await teacher.button('发送', limits).click()
      },
    )

    await openCard(student, card => card.type === CardType.PROBLEM && card.problemID === id)
    const [submit, done] = [student.button('提交答案'), student.page.getByRole('timer').getByText('已完成')]
    await submit.or(done).waitFor()
    if (await submit.isVisible()) {
      const choice = stage.dice.pick(['A', 'B', 'C', 'D'])
      await student.button(choice).click()
      lesson.answers.set(id, [choice])
      await submit.click()
      await done.waitFor()
    }

    await result.click()
    await teacher.page.getByText(`已提交:${students}/${students}`).waitFor()
    await teacher.button('关闭', teacher.page.locator('.result-frame')).click()
    await teacher.page.locator('.result-frame').waitFor({ state: 'detached' })
  }

const danmu: Activity = async ({ teacher, screen }) => {
  const { page, button } = teacher
  const panel = page.locator('.lesson-danmus')
  await useTile(teacher, '课堂互动', '弹幕', screen)
  const [off, on] = ['弹幕已关闭', '弹幕已开启'].map(name => page.getByRole('switch', { name }))
  const turn = (from: Locator, to: Locator) =>
    pressUntil(
      () => to.isVisible(),
      () => from.click(),
    )
  await turn(off!, on!)
  const overlay = await teacher.window('#/danmulive')
  await overlay.locator('.danmaku, canvas, div').first().waitFor({ state: 'attached' })
  await sleep(10_000)
  await turn(on!, off!)
  await button('关闭', panel).click()
}

/**
 * Presses a button again as long as it has no effect, because a refused call only shows a message. Two minutes
 * are enough for all the calls that two faults refuse.
 */
export async function pressUntil(
  isDone: () => Promise<boolean>,
  press: () => Promise<unknown>,
): Promise<void> {
  let failure: unknown
  const end = Date.now() + 2 * 60_000
  while (Date.now() < end && !(await isDone())) {
    failure = undefined
    // The last press can take effect only now, and the button goes with it.
    await press().catch((error: unknown) => (failure = error))
    for (let second = 0; second < 10 && !(await isDone()); second++) await sleep(1000)
  }
  if (!(await isDone())) throw failure ?? new Error(`No effect: ${press}`)
}

/**
 * For `pressUntil`. Our Chromium shell loses a click while a recording starts anew or just after the add-in was
 * killed, and the menu is still open then.
 */
export async function pressTile({ teacher, screen }: Stage, name: string): Promise<void> {
  const tile = teacher.page.locator('.bar-menu').getByRole('button', { name, exact: true })
  if (await tile.isVisible()) await clickThere(tile, screen)
  else await useTile(teacher, '课堂互动', name, screen)
}

export async function openBoard(stage: Stage): Promise<Locator> {
  const { teacher } = stage
  const board = teacher.page.locator('.lesson-board')
  await pressUntil(
    () => board.isVisible(),
    () => pressTile(stage, '板书'),
  )
  // Without a board, which the service may have refused, nothing can be drawn.
  await pressUntil(
    () => board.getByText(/^[1-9]\/\d$/).isVisible(),
    () => teacher.button('新建', board).click(),
  )
  return board
}

const board: Activity = async (stage, lesson) => {
  const { screen, teacher } = stage
  const { page, button } = teacher
  const root = await openBoard(stage)
  // The window takes presses a moment after it has seen the pointer.
  await screen.point(100, 100)
  await sleep(300)
  for (let line = 0; line < 5; line++) {
    const x = Math.round(stage.dice.between([100, 600]))
    const y = 100 + ((lesson.strokes.length * 25) % 500)
    await screen.drag([x, y], [x + 300, y])
    // Fails on a page that has crashed, where nobody can have written.
    await page.evaluate('true')
    lesson.strokes.push({ x, y, page })
  }
  await button('关闭', root).click()
  await root.waitFor({ state: 'detached' })
}

const post: Activity = async ({ student, dice }, lesson) => {
  const { page, button } = student
  const text = `第${lesson.posts.length + 1}篇投稿，${Math.floor(dice.between([1e6, 1e7]))}`
  await chooseFromMore(student, '投稿')
  await page.getByRole('textbox', { name: '投稿' }).fill(text)
  // A refused post stays in the form.
  await pressUntil(
    () => page.getByText('(0/1000)').isVisible(),
    () => button('确认发送').click(),
  )
  lesson.posts.push(text)
  await page.keyboard.press('Escape')
}

export const live: Activity = async ({ teacher, screen }) => {
  const { page, button } = teacher
  const running = page.getByText('视频直播中').first()
  if (!(await running.isVisible())) {
    const dialog = page.getByRole('dialog', { name: '视频直播' })
    await pressUntil(
      () => dialog.isVisible(),
      () => openVideoDialog(teacher, screen),
    )
    await readyVideoDialog(teacher)
    await pressUntil(
      () => running.isVisible(),
      () => button('开启直播', dialog).click(),
    )
  }
  await sleep(10_000)
  await pressUntil(
    () => running.isHidden(),
    async () => {
      await clickBar(teacher, '结束直播', screen)
      await button('确认').click()
    },
  )
}

/** It stays open, and has to close with the lesson. */
const companion: Activity = async ({ teacher, screen, rig }, { lessonId }) => {
  const { page } = teacher
  // Only its start asks for a test of the microphone. It may have started before a fault.
  if ((await page.locator('.lecture-float-layer').count()) === 0) {
    await useTile(teacher, '课堂互动', 'AIVesko', screen)
    await page.getByText('老师，请试麦').waitFor()
  }
  await pressUntil(
    () => page.getByText('我在听，请说话').isVisible(),
    // Refused until it listens.
    () => waitFor(() => rig.school.control('speech/say', { lessonId, text: '你好Vesko' }), 'the companion'),
  )
  await rig.school.control('speech/say', { lessonId, text: '简谐运动的条件是什么呢' })
  await page.locator('.speech-text-msg.reply').getByText('简谐运动').first().waitFor()
}

/** What happens in each lesson, in an order of its own. */
export const activities: Record<string, Activity> = {
  'problems answered by the whole class': problem(slideNumbers.singleChoice),
  'more problems': problem(slideNumbers.multipleChoice),
  'minutes of danmu': danmu,
  blackboards: board,
  posts: post,
  'lectures with the companion': companion,
}
