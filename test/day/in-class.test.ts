/*
 * Plays a whole lesson taught from PowerPoint, with one teacher's and one student's client, and
 * then starts a second lesson to see that nothing of the first is left. The page's store is
 * recorded before the first lesson and compared after it, while connections, windows, cards and
 * the school's log are checked around the second start. The steps build on each other: the spoken
 * command, for example, counts on the slide that the problem was sent from.
 */
import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { CardType } from '@/shared/records/student'
import { samplePdf } from '../../scripts/sample-pdf'
import { clickBar, useTile } from '../support/actions-bar'
import { slideNumbers } from '../support/addin'
import { blackboardOf } from '../support/blackboard'
import { openCompanion } from '../support/companion'
import { chooseFile } from '../support/courseware'
import { expect, it } from '../support/fixtures'
import { attendLesson } from '../support/lesson'
import { cameraArgs } from '../support/media'
import { callOne } from '../support/rollcall'
import { ended, frozen } from '../support/screenshot'
import { cardsOf, openCard } from '../support/student'
import { clickToClose, timeout } from '../support/waiting'
import { answerProblem, exchangeDanmu, lessonState, letClassIn, windowsOf, writeOnBlackboard } from './steps'

it(
  'teaches from PowerPoint with every tool, and the next lesson starts afresh',
  { timeout: 12 * timeout },
  async ({ screen, rig, school }) => {
    const [teacher, student] = await Promise.all([
      rig.signedIn({ as: '陈志远', args: await cameraArgs('red') }),
      rig.signedIn({ as: '王梓涵', env: { DISPLAY: '' } }), // the teacher has the screen
    ])
    const { page, button } = teacher
    const addin = await rig.addin(teacher)
    await addin.until(({ assistant }) => assistant.isAllowed)
    // Must be read before any lesson starts. The keys that steps.ts lists as lasting are left out,
    // so they may differ afterwards.
    const before = await lessonState(teacher)

    // The lesson-prep assistant writes a text for a slide.
    await addin.press('assistant')
    const assistant = await teacher.window('/assistant/')
    await button('立即使用', assistant).click()
    await button('同意', assistant).click()
    await assistant.getByPlaceholder('Enter发送').fill('举一个简谐运动的例子')
    await assistant.keyboard.press('Enter')
    await button('插入', assistant).click()
    await addin.until(({ textBoxes }) => textBoxes.length > 0)
    await clickToClose(button('关闭', assistant))

    // Runs once for each lesson. It gets the lesson's id from the add-in once the show is running,
    // looks up the invite code and classroom by it, and has the student refresh the list before
    // looking for the lesson there.
    async function startLesson() {
      await addin.press('start-lesson')
      await addin.openClass('高等数学')
      const { lessonId = '' } = await addin.until(({ show }) => show?.stage === 'running')
      const { inviteCode, classroom } = await school.lesson(lessonId)
      await student.button('刷新').click()
      await student.page.getByRole('listitem').filter({ hasText: classroom }).getByText('进入课堂').waitFor()
      await attendLesson(student, inviteCode)
      return { lessonId, inviteCode }
    }
    const first = await startLesson()
    await letClassIn(school, first.lessonId)

    // Object.assign adds the lesson's ids and the add-in to teacher itself, as answerProblem needs
    // both in one object. They stay on it for the rest of the test.
    await answerProblem(Object.assign(teacher, first, { addin }), student, slideNumbers.singleChoice)
    await exchangeDanmu(teacher, student, screen)

    await useTile(teacher, '课堂互动', '随机点名', screen)
    await callOne(page)
    await button('关闭', page.locator('.rollcall')).click()

    await writeOnBlackboard(teacher, student, screen)
    await blackboardOf(teacher).press('关闭')

    // The companion hears, obeys and answers.
    await openCompanion(teacher, school, screen)
    const say = (text: string) => school.control('speech/say', { text })
    await say('下一页')
    await addin.until(({ slide }) => slide === slideNumbers.singleChoice + 1)
    // The hint shows only for a moment.
    await Promise.all([page.getByText('我在听，请说话').waitFor(), say('你好Vesko')])
    await say('简谐运动的条件是什么呢')
    await page.locator('.speech-text-msg.reply').getByText('简谐运动').first().waitFor()

    // A PDF takes the place of the slide show.
    const file = join(await rig.folder(), '机械振动.pdf')
    await writeFile(file, samplePdf(3))
    await useTile(teacher, '课件', '本地课件', screen)
    await button('我知道了').click()
    await chooseFile(teacher, file)
    await button('开始上课').click()
    await page.locator('.teacher-index.lessoning').waitFor()
    await addin.until(({ show }) => !show)

    await screen.press('Ctrl+Alt+A')
    const shot = await frozen(teacher)
    // The drag selects an area of the frozen picture, so it has to come after frozen has returned.
    await screen.drag([400, 300], [900, 700])
    await button('发送全班', shot).click()
    await ended(shot)
    await openCard(student, CardType.SCREENSHOT)

    // The lesson ends with danmu, the companion and a problem still on.
    await clickBar(teacher, '结束授课', screen)
    await button('结束授课', page.locator('dialog')).click()
    await expect.poll(teacher.route).toBe('#/index')
    await expect.poll(() => lessonState(teacher)).toEqual(before)

    await student.button('关闭').click()
    await expect.poll(() => school.connected(first.lessonId)).toEqual([])
    // The number of the latest log entry marks where the second lesson's part begins. It is read
    // only when nobody is connected to the first lesson any more, or late messages of that lesson
    // would count against the second.
    const { n } = (await school.log()).at(-1)!
    await startLesson()
    await expect.poll(() => windowsOf(teacher)).toEqual(['laser', 'teacher'])
    // A card without oriMessage gives false here, so an additional card of another kind fails the
    // comparison too.
    const texts = (await cardsOf(student)).map(card => 'oriMessage' in card && card.oriMessage)
    expect(texts).toEqual(['上课啦！', '新幻灯片：简谐运动'])
    // The quotes make the id match as a whole: 12 would not be found in "123".
    expect(JSON.stringify(await school.log(n))).not.toContain(`"${first.lessonId}"`)
  },
)
