import { encodeFrame } from '@/shared/addin-frames'
import { slideNumbers } from '../support/addin'
import { crash } from '../support/crash'
import { expect, it } from '../support/fixtures'
import { dispatchInPage, stateInPage } from '../support/page-store'
import { sendProblem } from '../support/problems'
import { expectUnwritten } from '../support/secrets'
import { waitFor } from '../support/waiting'

it('goes on when the add-in loses its link, dies, or has to start the client again', async ({
  inShow,
  school,
}) => {
  const { addin, lessonId } = inShow
  const shows = (status: string) => inShow.page.locator(`.teacher-index.${status}`).waitFor()
  await addin.goTo(3)

  await addin.call('disconnect', {})
  await shows('noaddin')
  await addin.press('next')
  await addin.call('connect', {})
  await shows('addin-screening')

  // It can't answer any more.
  await dispatchInPage(inShow, 'setActivated', true)
  await addin.kill()
  await shows('noaddin')
  await addin.start()
  await addin.until(state => state.lessonId)
  await addin.press('start-show')
  await shows('addin-screening')
  await expect.poll(() => stateInPage(inShow, 'activated')).toBe(false)
  // PowerPoint tells at once where the show has come to rest. Told after the crash, that would resume it without the button.
  await inShow.dispatch('sendAddinMsg', { op: 'settingschange', slidenavinterval: 0 })
  await sendProblem(inShow, slideNumbers.singleChoice)

  // The slide of the open question is deleted while the client is down, and the service fails for a moment.
  await school.fail('/api/v3/classroom/on-lesson', { status: 502, times: 3 })
  await inShow.kill()
  await addin.press('delete-slide')
  await inShow.reattach()
  await addin.until(state => state.show?.stage === 'ready')
  await inShow.page.locator('.status-column .start').click()
  await shows('addin-screening')
  await expect.poll(async () => (await inShow.state())['lesson']).toMatchObject({ lessonId, si: 5 })
  const sid = await addin.goTo(slideNumbers.singleChoice - 1)
  const student = await (await school.checkIn('Priya Nair', inShow.inviteCode)).connect('student')
  await expect.poll(() => JSON.stringify(student.messages)).toContain(`"sid":"${sid}"`)
  await inShow.button('收题').click()
  await inShow.page.getByText('作答结束').waitFor()
})

it('comes back to the same teacher after its page has crashed on a shared computer', async ({ inShow }) => {
  await inShow.dispatch('setNormalSet', { shareddesktop: true })
  await expect.poll(inShow.state).toMatchObject({ normalSet: { shareddesktop: true } })
  const browser = inShow.page.context().browser()!
  await crash(inShow.page)
  await waitFor(() => !browser.isConnected(), 'the end of the crashed client')
  await inShow.reattach()
  await inShow.page.locator('.teacher-index').waitFor()
  await inShow.addin.until(state => state.userName && state.lessonId === inShow.lessonId)
})

it('survives hostile frames, keeps the order of a flood, and writes no secret down', async ({
  inShow,
  school,
}) => {
  const { addin, page, lessonId: lessonid, inviteCode } = inShow
  const { presentationId: presentation, slideIds } = await addin.state()
  const hello = (await addin.received('helloexe'))[0] as unknown as { token: string; user: string }
  const secrets = [hello.token, /sid=([^"]+)/.exec(hello.user)![1]!]

  const echo = Buffer.from(encodeFrame('{"op":"xintiao","text":"简谐"}'))
  await addin.raw(...[...echo].map(byte => Buffer.from([byte])))
  const garbled = [Buffer.alloc(9), Buffer.alloc(9, 255), encodeFrame(`{"op":"a","x":"${secrets.join()}`)]
  for (const [n, chunk] of garbled.entries()) {
    await addin.raw(chunk)
    await expect
      .poll(() => inShow.output.filter(line => line.includes('[receive data parse]')))
      .toHaveLength(n + 1)
    await addin.raw(echo)
    await expect
      .poll(async () => (await addin.received('xintiao')).filter(({ text }) => text === '简谐'))
      .toHaveLength(n + 2)
  }
  await addin.send(
    ...['slidenav', 'showpresentation', 'presentationcreated', 'slidesupdated', 'constructor'].map(op => ({
      op,
    })),
    { op: 'presentationupdated', presentation: { presentationId: 1, slides: [null] } },
    { op: 'presentationopened', path: {} },
  )

  const remote = await (await school.checkIn('赵敏', inviteCode)).connect('student')
  await remote.next('hello')
  const steps = Array.from({ length: 200 }, (_, step) => step)
  const slides = steps.map(step => ({ to: (step % 3) + 1, slideid: slideIds[step % 3], step }))
  await addin.send(
    ...slides.map(slide => ({ op: 'slidenav', lessonid, presentation, ...slide, total: 200, im: true })),
  )
  const arrived = () =>
    remote.messages.filter(({ im }) => im).map(({ slide }) => (slide as { step: number }).step)
  await expect.poll(arrived).toEqual(steps)
  await page.locator('#J_addin').waitFor()

  await addin.stop()
  await expectUnwritten(inShow, secrets)
})
