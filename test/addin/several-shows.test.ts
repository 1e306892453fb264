import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { AddinStatusMap } from '@/shared/constants'
import { CardType } from '@/shared/records/student'
import { samplePdf } from '../../scripts/sample-pdf'
import { useTile } from '../support/actions-bar'
import { slideNumbers, type Show } from '../support/addin'
import type { ClientUnderTest } from '../support/client'
import { chooseFile } from '../support/courseware'
import { expect, it } from '../support/fixtures'
import { stateInPage } from '../support/page-store'
import type { Rig } from '../support/rig'

/** The two presentations that are open, and what the second one has at some numbers. */
const [first, second] = [1, 2]
const inSecond = { vote: 3, equation: 4, fillBlank: 5, audio: 6, singleChoice: 7 }

/** A class that looks on: a phone, and a computer in student mode. Returns what all of them must show. */
async function classroom(client: ClientUnderTest & Show, rig: Rig) {
  const { addin, button, page, inviteCode } = client
  await client.dispatch('sendAddinMsg', { op: 'settingschange', slidenavinterval: 200 })
  const phone = await rig.phone('王梓涵', { join: inviteCode })
  const student = await rig.asStudent({ as: '李沐阳' })
  const presentation = async (number: number) => (await addin.state()).presentations![number - 1]!

  return {
    phone,
    student,
    /** Everyone sees this slide, and the teacher its question or players and no other. */
    async see(number: number, slide: number, has: 'question' | 'video' | 'audio' | 'nothing'): Promise<void> {
      const { title, steps, slideIds, presentationId } = await presentation(number)
      await phone.getByText(`${slide}/${steps.length}`, { exact: true }).waitFor()
      await phone.locator('.caption').getByText(title).waitFor()
      await expect
        .poll(() =>
          Promise.all([
            page.locator('.publish').count(),
            page.locator('video').count(),
            page.locator('audio').count(),
          ]),
        )
        .toEqual([Number(has === 'question'), Number(has === 'video'), Number(has === 'audio')])
      // A question has its own card there, once it is sent.
      if (has === 'question') return
      await expect
        .poll(() => stateInPage(student, 'student.currSlide'))
        .toMatchObject({ type: CardType.SLIDE, presentationid: presentationId, sid: slideIds[slide - 1] })
    },
    async sendQuestion(number: number, slide: number): Promise<void> {
      await button('发送题目').click()
      await button('发送').click()
      await button('作答情况').waitFor()
      const [request] = (await client.requests('/api/v3/lesson/problem/unlock')).slice(-1)
      expect(request).toMatchObject({ body: { problemId: (await presentation(number)).slideIds[slide - 1] } })
    },
  }
}

it('goes back to the first show with its own question and players once the second one has ended', async ({
  inShow,
  rig,
  school,
}) => {
  const { addin, button, lessonId } = inShow
  const { see, sendQuestion } = await classroom(inShow, rig)
  await addin.goTo(slideNumbers.singleChoice)
  await sendQuestion(first, slideNumbers.singleChoice)
  await addin.goTo(slideNumbers.video)
  await see(first, slideNumbers.video, 'video')

  await addin.startShow(second)
  await addin.goTo(inSecond.vote)
  await see(second, inSecond.vote, 'question')
  await sendQuestion(second, inSecond.vote)
  await addin.press('end-show')
  await see(first, slideNumbers.video, 'video')
  await addin.goTo(slideNumbers.singleChoice, first)
  await button('作答情况').waitFor()
  await addin.goTo(slideNumbers.multipleChoice, first)

  // The second one's upload ends only now. The next slide would bring the first one back.
  await see(first, slideNumbers.multipleChoice, 'question')
  const { presentationId, title, slideIds } = (await addin.state()).presentations![second - 1]!
  const presentation = { presentationId, title, slides: slideIds.map(id => ({ id })) }
  await addin.send(
    { op: 'presentationupdated', lessonid: lessonId, presentation, datacompleted: true },
    { op: 'showpresasync', presentation },
    // A third one ends that was never entered.
    { op: 'showfinished', lessonid: lessonId, presentation: 'third' },
    { op: 'videostatuschanged', lessonid: lessonId, status: 'late' },
  )
  await expect.poll(async () => JSON.stringify(await school.log(0, 'in'))).toContain('"late"')
  await sendQuestion(first, slideNumbers.multipleChoice)
})

it('follows the show that is turned, and its slides while they are edited', async ({
  inShow,
  rig,
  school,
}) => {
  const { addin, lessonId } = inShow
  const { see, sendQuestion } = await classroom(inShow, rig)
  // The class does not follow the first one while the second one is in its waiting room.
  await addin.press('start-show', { presentation: second })
  await expect.poll(() => stateInPage(inShow, 'addinStatus')).toBe(AddinStatusMap.INIT)
  await addin.press('go-to', { to: slideNumbers.vote, presentation: first })
  const { slideIds } = await addin.state()
  await addin.until(({ presentations }) => presentations![second - 1]!.show?.stage === 'running')
  await see(second, 1, 'nothing')
  expect(JSON.stringify(await school.log(0, 'in'))).not.toContain(
    `"slideid":"${slideIds[slideNumbers.vote - 1]}"`,
  )
  await addin.goTo(inSecond.audio, second)
  await see(second, inSecond.audio, 'audio')

  await addin.goTo(slideNumbers.equation, first)
  await see(first, slideNumbers.equation, 'nothing')
  await addin.goTo(slideNumbers.singleChoice, first)
  await see(first, slideNumbers.singleChoice, 'question')
  await sendQuestion(first, slideNumbers.singleChoice)

  // After a reconnect the class needs only the slide: the second show is not announced again.
  const sent = (await school.received()).length
  const sentSince = async () => (await school.received()).slice(sent).map(({ op }) => op)
  await school.control('cut', { lessonId })
  await expect.poll(sentSince).toContain('slidenav')
  expect(await sentSince()).not.toContain('showpresentation')

  await addin.goTo(inSecond.fillBlank, second)
  await see(second, inSecond.fillBlank, 'question')
  await addin.press('insert-slide', { to: 2 })
  await addin.press('next')
  await see(second, inSecond.audio + 1, 'audio')
  await addin.press('next')
  await sendQuestion(second, inSecond.singleChoice + 1)
  await addin.press('move-slide', { to: 1 })
  await addin.press('delete-slide', { to: inSecond.audio + 2 })
  await addin.press('go-to', { to: inSecond.equation + 2 })
  await see(second, inSecond.equation + 2, 'nothing')
})

it('ends both shows when a PDF takes their place, and does not wait for that to show the PDF', async ({
  inShow: client,
  rig,
  school,
}) => {
  const { addin, page, lessonId } = client
  const file = join(await rig.folder(), '机械振动.pdf')
  await writeFile(file, samplePdf(3))
  const { phone, student } = await classroom(client, rig)
  await addin.startShow(second)
  await client.dispatch('setHasOpenedCourseware', true)
  // As while PowerPoint asks whether to keep the ink.
  await addin.press('freeze', { milliseconds: 60_000 })
  await useTile(client, '课件', '本地课件')
  await chooseFile(client, file)

  await page.locator('.teacher-index.lesson-qr').waitFor()
  await school.push(lessonId, { op: 'tryshowpresentation' })
  await page.locator('.page-number').getByText('1/3').waitFor()
  await school.push(lessonId, { op: 'next' })
  await page.locator('.page-number').getByText('2/3').waitFor()
  await phone.getByText('2/3').waitFor()
  // It was still starting the second show. Then the first one asks.
  await addin.press('enter-show', { presentation: second })
  await addin.press('end-show')
  await addin.press('freeze', { milliseconds: 0 })
  await addin.until(({ presentations }) => presentations!.every(({ show }) => !show))
  await page.waitForTimeout(500)
  expect(await phone.getByText('2/3').count()).toBe(1)
  const { presentation } = (await client.state())['lesson'] as { presentation: string }
  await expect
    .poll(() => stateInPage(student, 'student.currSlide'))
    .toMatchObject({ presentationid: presentation, pageIndex: 2 })
})

it('lies over the show that is turned, on whichever display that is', async ({ rig, school }) => {
  await rig.screen('2560x720')
  const client = await rig.inLesson({ env: { LUMORA_DISPLAYS: '1280x720+0+0 1280x720+1280+0' } })
  const addin = await rig.addin(client)
  const liesAt = (x: number) =>
    expect.poll(() => client.page.evaluate('[screenX, innerWidth]')).toEqual([x, 1280])
  await addin.press('use-display', { presentation: first, display: 1 })
  await addin.startShow(first)
  await addin.startShow(second)
  await liesAt(0)
  await addin.goTo(slideNumbers.singleChoice, first)
  await liesAt(1280)
  await client.button('发送题目').waitFor()
  await addin.goTo(inSecond.equation, second)
  await liesAt(0)

  // Later PowerPoint tells where the show has come to rest, which would resume it without the button.
  const isAtRest = async () =>
    (await school.received()).some(message => message.op === 'slidenav' && !message.im)
  await expect.poll(isAtRest).toBe(true)
  await client.kill()
  await client.reattach()
  await client.button('继续上课').click()
  await client.page.locator('#J_addin').waitFor()
  await addin.goTo(slideNumbers.singleChoice, first)
  await liesAt(1280)
  await client.button('发送题目').waitFor()
  await addin.goTo(inSecond.equation, second)
  await liesAt(0)
  await addin.press('end-show')
  await liesAt(1280)

  // As after a restart, the client does not know that the first one still runs.
  await addin.send({ op: 'showfinished', lessonid: client.lessonId, presentation: 0 })
  await client.page.locator('#J_addin').waitFor({ state: 'detached' })
  await addin.goTo(slideNumbers.singleChoice, first)
  await client.button('发送题目').waitFor()
  await liesAt(1280)
})
