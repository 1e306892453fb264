/*
 * Walks a student through sharing a screen while the teacher's slides move on, then clicks with
 * the real mouse to show that a window underneath still gets input.
 */
import { deployment } from '@/shared/deployment'
import { showWindow } from '../meeting/coloured-window'
import { clickBar } from '../support/actions-bar'
import { expect, it } from '../support/fixtures'
import { joinMeeting } from '../support/meeting'
import { cardsOf, presentAsTeacher } from '../support/student'

const cover = deployment.slidePlaceholder

it('lets a student share the screen while the teacher goes on, and use what is below', async ({
  rig,
  school,
}) => {
  const { show, line, phone } = await presentAsTeacher(school, [{ cover }, { cover }])
  await phone.post('/api/v3/lesson/meeting/interactive', { provider: 2 })
  await phone.post('/api/v3/lesson/meeting/forbidden-share-screen/ops', { fss_state: 2 })
  show(1)
  await line.next('slidenav')
  const screen = await rig.screen()
  const student = await rig.asStudent()
  const { page, button } = student
  const below = await showWindow(rig, screen, 'Notes', 0x10c010, 300)
  await joinMeeting(student)

  await button('展开', page.locator('.actions-bar')).click()
  await button('共享', page.locator('.actions-bar')).click()
  const picker = page.locator('.capturer')
  await picker.getByRole('radio').first().click()
  // Turns the slide while the picker is still open; the poll holds back the share until the
  // student's newest card is page 2.
  show(2)
  await expect.poll(async () => (await cardsOf(student)).at(-1)).toMatchObject({ pageIndex: 2 })
  await button('共享', picker).click()

  // Clicks anew on each poll, since an early click may not reach the window below; one counted
  // click is enough.
  await expect
    .poll(async () => {
      await screen.click(500, 550)
      return below.clicks()
    })
    .toBeGreaterThan(0)
  await clickBar(student, '停止共享', screen)
  await page.locator('.lesson-ppt').waitFor()
  // The route ends in the last card's zero-based index: with three cards, `/student/ppt/2`.
  expect(await student.route()).toMatch(new RegExp(`/student/ppt/${(await cardsOf(student)).length - 1}$`))
})
