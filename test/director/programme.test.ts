/*
 * Puts a lesson on air and checks what its two director windows, the lesson window and the
 * station, show, play and send. The first test is one long scene: a guest with a fake camera and a
 * simulated member join, then the main window's state, the media connection and the slide change
 * in turn, so its steps depend on their order. State is read from three sides: the client's main
 * state, a window's own state through stateInPage, and the service. The other two tests cover a
 * lesson that ends in the main window meanwhile, and a crashed page.
 */
import { isDirectorWindow } from '@/shared/records/meeting'
import type { Page } from 'playwright-core'
import { crash } from '../support/crash'
import { attendLesson } from '../support/lesson'
import { expect, it } from '../support/fixtures'
import { cameraArgs, colourOf, isMoving, sfuState, tonesHeard } from '../support/media'
import { deviceButton, joinMeeting } from '../support/meeting'
import { stateInPage } from '../support/page-store'
import { waitFor } from '../support/waiting'
import { switchTo, withColouredSlides } from './coloured-slides'
import { createScheme, openDirector } from './director'
import { addGuests, classroomIdOf, pressStart, putOnAir } from './on-air'

/**
 * The place of the face as a share of the picture's width. The fake camera and the measurement in
 * faceOffset have to use the same value.
 */
const faceAt = 0.31

/**
 * hasText matches a part of the text, so this can find several views at once; callers count them
 * or take the last.
 */
const viewOf = (page: Page, name: string) => page.locator('.user-view', { hasText: name })

it('shows the speakers in both windows, centres a face, and follows a share and a mute', async ({
  rig,
  school,
}) => {
  // The guest has a separate screen, which can be shared.
  await rig.screen('1280x720')
  const guest = await rig.signedIn({ as: '王梓涵', args: await cameraArgs('green', { faceAt }) })
  await rig.screen('1280x720')
  const teacher = await school.phoneOf('林晓燕')
  // The slides are renumbered from 1, while switchTo counts from 0: switchTo(station, 1) shows the
  // portrait frames and switchTo(station, 2) the share.
  const scheme = await createScheme(teacher, {
    classroomId: await classroomIdOf(teacher),
    // Two landscape frames, two portrait frames, and a share beside a camera.
    slides: layouts =>
      [layouts[4]!, layouts[7]!, layouts[3]!].map((slide, n) => ({ ...slide, index: n + 1 })),
  })
  await addGuests(teacher, scheme, ['王梓涵'])
  // A red camera here and a green one for the guest, so that a view which shows the wrong stream
  // fails the colour check.
  const client = await rig.signedIn({ args: await cameraArgs('red') })
  const { station, lessonWindow, lessonId } = await putOnAir(client, scheme)

  const { inviteCode } = await school.lesson(lessonId)
  const { phone } = await school.checkIn('林晓燕', inviteCode)
  await phone.post('/api/v3/lesson/meeting/forbidden-share-screen/ops', { fss_state: 2 })
  await guest.page.reload()
  await attendLesson(guest, inviteCode)
  await joinMeeting(guest)
  await deviceButton(guest, '麦克风').click()
  await deviceButton(guest, '摄像头').click()
  // The views are found by this name as literal text. Were it inserted as markup, the page would
  // show a bold x and the locators would find nothing. The same object goes into the later call,
  // so that both calls address one member.
  const simulated = { lessonId, identityId: 4711, name: '<b>x</b>' }
  await school.control('sfu/member', { ...simulated, audio: true, video: true })

  // The colour 'other' says little about the simulated picture, so isMoving also checks that its
  // frames keep changing.
  for (const page of [lessonWindow, station]) {
    await expect.poll(() => colourOf(viewOf(page, '王梓涵'))).toBe('green')
    await expect.poll(() => colourOf(viewOf(page, '<b>x</b>'))).toBe('other')
    await expect.poll(() => isMoving(viewOf(page, '<b>x</b>'))).toBe(true)
  }
  // One tone for the guest and one for the simulated member. The station has to stay silent, or
  // the speakers would be heard from two windows.
  await expect.poll(() => tonesHeard(lessonWindow)).toHaveLength(2)
  await expect.poll(() => tonesHeard(station)).toEqual([])
  // The director's windows are in the room, but are nobody's fellow participants.
  expect(await guest.page.locator('figure', { hasText: '林晓燕' }).count()).toBeLessThan(2)

  // The main window teaches another lesson meanwhile, and leaves it.
  const onAir = (await client.state())['lesson']
  // Set to true first, so that the false polled for below shows that the main window's change of
  // lesson has reset it. The lesson window's own state has to stay true.
  await client.dispatch('changeMeeting', { otherscreen: true })
  await client.dispatch('setLesson', { lessonId: 'other' })
  await expect.poll(async () => (await client.state())['meeting']).toMatchObject({ otherscreen: false })
  expect(await stateInPage({ page: lessonWindow }, 'meeting')).toMatchObject({ otherscreen: true })
  const connected = (await school.connected(lessonId)).length
  await school.control('cut', { lessonId })
  await expect.poll(async () => (await school.connected(lessonId)).length).toBe(connected)
  // The next check is that something does not happen. A poll would pass at once, so a late update
  // from the reconnected windows gets half a second to arrive.
  await lessonWindow.waitForTimeout(500)
  expect((await client.state())['lesson']).toEqual({ lessonId: 'other' })
  // The main window gets the director's own lesson back and then ends it in its state. The lesson
  // window has to keep both the lesson and the guest's view.
  await client.dispatch('setLesson', onAir)
  await client.dispatch('changeMeeting', { otherscreen: false })
  await client.dispatch('resetEndLesson')
  await expect.poll(async () => (await client.state())['lesson']).toBeNull()
  await expect.poll(() => stateInPage({ page: lessonWindow }, 'lesson')).toMatchObject({ lessonId })
  expect(await viewOf(lessonWindow, '王梓涵').count()).toBe(1)

  // Back from an outage they still only watch, whatever the main window has on.
  await client.dispatch('changeMeeting', { audio: true })
  await school.control('sfu/cut')
  await switchTo(station, 1)
  /** How far the face is from the middle of its frame, in widths of the frame. It starts at a third. */
  const faceOffset = () =>
    viewOf(lessonWindow, '王梓涵')
      .last()
      .evaluate((view, x) => {
        // This function runs in the page, where faceAt does not exist, so the value comes in as
        // the argument x.
        const frame = view.getBoundingClientRect()
        const picture = view.querySelector('canvas')?.getBoundingClientRect()
        // Infinity keeps the poll going while there is no canvas yet or the landscape slide is
        // still up.
        if (!picture || frame.width > frame.height) return Infinity
        // For a picture twice as wide as its frame and centred on it, the left edge is at -0.5 and
        // the face at -0.5 + 0.31 × 2 = 0.12, which is 0.38 off the middle and fails the limit of
        // 0.15. Moved so that the left edge is at -0.12, the face is at 0.5 and the result is 0.
        return Math.abs((picture.left + x * picture.width - frame.left) / frame.width - 0.5)
      }, faceAt)
  await expect.poll(faceOffset).toBeLessThan(0.15)
  // Gives one list of sent streams for each director window among the peers. Two empty lists
  // therefore show both that the two windows are connected again and that neither sends anything.
  const sentByWindows = async () =>
    (await sfuState(rig.service)).peers.flatMap(({ id, sends }) => (isDirectorWindow(id) ? [sends] : []))
  await expect.poll(sentByWindows).toEqual([[], []])

  await school.control('sfu/member', { ...simulated, audio: false })
  await viewOf(lessonWindow, '<b>x</b>').waitFor({ state: 'detached' })

  await switchTo(station, 2)
  // Shows that the share's slide is up before there is a share, so the canvases below come from a
  // share that starts while the slide is on.
  await lessonWindow.getByText('等待共享画面中').waitFor()
  const toolbar = guest.page.locator('.meeting-toolbar')
  await toolbar.getByRole('button').first().click()
  await toolbar.getByRole('button', { name: '共享' }).click()
  await guest.page.getByRole('radio').first().click()
  // The toolbar has a button of the same name, so this one is looked up inside the dialog.
  await guest.button('共享', guest.page.getByRole('dialog')).click()
  for (const page of [lessonWindow, station]) await page.locator('#J_screenshare canvas').waitFor()
})

it('goes on beside a lesson that the main window teaches and ends', async ({ signedIn: client, school }) => {
  const teacher = await school.phoneOf('林晓燕')
  const scheme = await createScheme(teacher, { classroomId: await classroomIdOf(teacher) })
  const director = await openDirector(client, scheme)
  const { id, inviteCode } = await school.lesson('GS8E6')
  await client.open(`/teacher?id=${id}`)
  // The main window has to be connected to its own lesson before the director starts, or the test
  // would not have two lessons side by side.
  await expect.poll(() => school.connected(id, 'addin')).toHaveLength(1)

  await client.dispatch('changeMeeting', { audio: true })
  await pressStart(director)
  await director.locator('.director-station').waitFor()
  const onAir = /lessonId=(\w+)/.exec(director.url())![1]!
  // Two connections, which must still be there after the other lesson has ended.
  await expect.poll(() => school.connected(onAir, 'student')).toHaveLength(2)
  await expect.poll(() => stateInPage({ page: director }, 'speakers')).not.toEqual([])
  expect((await client.state())['meeting']).toMatchObject({ audio: true })
  await client.page.getByText(inviteCode).first().waitFor()
  await client.button('结束授课').click()
  await client.button('结束授课', client.page.getByRole('alertdialog')).click()
  await expect.poll(async () => (await school.lesson(id)).endedAt).toBeTruthy()
  expect((await school.lesson(onAir)).endedAt).toBeNull()
  expect(await school.connected(onAir, 'student')).toHaveLength(2)
})

it('leaves full screen by a double click also when its page has crashed there', async ({ rig }) => {
  const { client, lessonWindow } = await withColouredSlides(rig, 'record')
  await lessonWindow.locator('.repaint-counter').waitFor()
  await client.send('director-toggle-fullscreen')
  // The area lacks the class draggable in full screen, which is how this test tells the two states
  // apart.
  await lessonWindow.locator('.lesson-area:not(.draggable)').waitFor()
  await crash(lessonWindow)
  // The old connection keeps the crashed page.
  const again = await waitFor(async () => {
    await client.reattach()
    return client.pages().find(page => page.url().includes('#/lesson/'))
  }, 'the lesson window')
  // The page that comes back must know that its window is still in full screen, and its double
  // click must still lead out.
  await again.locator('.lesson-area:not(.draggable)').dblclick()
  await again.locator('.lesson-area.draggable').waitFor()
})
