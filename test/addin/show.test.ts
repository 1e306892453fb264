/*
 * Drives a slide show end to end through an add-in, the client page and phones that join the
 * lesson through the test school. Most tests begin with a running show from `inShow`, while the
 * display tests build their client through `rig`. Turns enter as add-in presses, real mouse and
 * key input or school messages, and the effects are polled from add-in state, client state,
 * message lists or screen pixels. Pointer tests use the helpers at the end, which treat page
 * coordinates as screen coordinates and share one `jitter` value between calls.
 */
import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import type { Locator } from 'playwright-core'
import { AddinStatusMap } from '@/shared/constants'
import { slideNumbers, titleSlide } from '../support/addin'
import { expect, it } from '../support/fixtures'
import { useRealFocus } from '../support/real-focus'
import type { Screen } from '../support/screen'

/**
 * Compared with screenshot pixels: the same point has this colour once the title slide is gone,
 * and so has the area just outside the video box.
 */
const paper = '#fbf8f1'

it('keeps add-in, client and phones on the same slide, whoever turns it', async ({ inShow, school }) => {
  const { addin, page, lessonId, inviteCode, state } = inShow
  const student = await (await school.checkIn('Priya Nair', inviteCode)).connect('student')
  const remote = await (await school.checkIn('赵敏', inviteCode)).connect('student')
  await Promise.all([student.next('hello'), remote.next('hello')])
  await inShow.dispatch('sendAddinMsg', { op: 'settingschange', slidenavinterval: 0 })

  // `si` counts from 1 and `slideIds` from 0, so slide 2 has the id at `slideIds[1]`. The add-in
  // is awaited first because its state supplies that id. Message lists keep growing, hence the
  // newest `slidenav` is the one that counts.
  async function allShow(si: number, step = -1): Promise<void> {
    const { slideIds } = await addin.until(({ slide }) => slide === si)
    const sid = slideIds[si - 1]
    for (const { messages } of [student, remote]) {
      await expect
        .poll(() => messages.findLast(({ op }) => op === 'slidenav')?.['slide'])
        .toMatchObject({ si, sid, step })
    }
    await expect.poll(async () => (await state())['lesson']).toMatchObject({ si, sid })
  }

  // Slide 2 is entered at step 0, and the next turn only advances it to step 1. Slides 6 and 5 are
  // expected with the default step of -1.
  await addin.press('next')
  await allShow(2, 0)
  await page.keyboard.press('PageDown')
  await allShow(2, 1)
  remote.send({ op: 'navtoslide', lessonid: lessonId, to: 6 })
  await allShow(6)
  remote.send({ op: 'prev', lessonid: lessonId })
  await allShow(5)

  // A slide that is turned while the socket is down reaches the class afterwards.
  await school.control('cut', { lessonId })
  // Slide 3 has not been shown before in this test, whose turns went 2, 6, 5. Finding it on a
  // connection made after the cut therefore means that this very turn got through.
  await addin.press('go-to', { to: 3 })
  const late = await (await school.checkIn('Priya Nair', inviteCode)).connect('student')
  await expect.poll(() => JSON.stringify(late.messages)).toContain('"si":3')

  await page.keyboard.press('Escape')
  await addin.until(({ show }) => !show)
  expect(await late.next('showfinished')).toMatchObject({ title: '简谐运动' })
  await page.locator('.teacher-index.addin-quit').waitFor()

  // The next show needs no waiting room.
  await addin.press('start-show')
  await page.locator('#J_addin').waitFor()
})

it('follows a show that the phone starts, and two shows of which the upper one is announced and ended', async ({
  inShow,
  school,
}) => {
  const { addin, page, lessonId: lessonid, inviteCode, state } = inShow
  const remote = await (await school.checkIn('赵敏', inviteCode)).connect('student')
  // The lesson goes on without a show, so the next one can only come from the phone's request.
  await addin.press('end-show')
  await page.locator('.teacher-index.addin-quit').waitFor()
  // The file was open before the client.
  remote.send({ op: 'tryshowpresentation', lessonid })
  const { presentationId } = await addin.until(({ show }) => show?.stage === 'running')
  // Polls status and presentation as one pair, so that both must hold in the same snapshot. Ids
  // are compared as strings, since 99 and '99' mean the same presentation here.
  const shows = async (presentation: string | number | undefined) =>
    expect
      .poll(async () => {
        const { addinStatus, lesson } = await state()
        return [addinStatus, String((lesson as { presentation?: unknown }).presentation)]
      })
      .toEqual([AddinStatusMap.SCREENING, String(presentation)])
  await shows(presentationId)
  // The second show is announced on slide 1. Finding `si` 3 at the end therefore shows that the
  // first show got its own place back, and not just its id.
  await addin.goTo(3)

  const other = { lessonid, presentation: 99 }
  const place = { slideindex: 1, slideid: '5', step: -1, total: 0 }
  await addin.send({ op: 'beginslideshow' }, { op: 'showpresentation', title: 'B', ...other, ...place })
  await shows(99)
  await addin.send({ op: 'showfinished', ...other })
  await shows(presentationId)
  expect((await state())['lesson']).toMatchObject({ si: 3 })
})

it('lets the slide show through, with the mouse on the slide and on the bar', async ({ screen, inShow }) => {
  const { addin, page } = inShow
  await useRealFocus(page)
  // The colour is read from the whole screen rather than from the page, so it proves that the
  // slide behind the window is visible.
  await expect.poll(async () => (await screen.screenshot()).color(900, 60)).toBe(titleSlide)
  await screen.click(900, 200)
  await addin.until(({ slide }) => slide === 2)
  await expect.poll(async () => (await screen.screenshot()).color(900, 60)).toBe(paper)

  const handle = page.locator('.actions-bar .handle')
  const hovered = page.locator('.actions-bar:hover, .actions-bar :hover')
  // The pointing is repeated inside the poll, because a single move may come before the window
  // reacts to it. Hovering the bar itself or anything in it counts.
  await expect.poll(() => pointAt(screen, handle).then(() => hovered.count())).toBeGreaterThan(0)
  const menuButton = inShow.button('课堂互动')
  await expect.poll(() => pointAt(screen, menuButton).then(() => isHovered(menuButton))).toBe(true)
  await screen.click(...(await middleOf(menuButton)))
  await page.locator('.bar-menu').waitFor()
  // The press brings the window the focus, and the menu stays open.
  await sleep(800)
  expect(await page.locator('.bar-menu').count()).toBe(1)
  // Slide 2 at step 0 is where the earlier click on the slide led. Had the press on the bar gone
  // through as well, the show would be further on.
  expect(await addin.state()).toMatchObject({ slide: 2, step: 0 })
})

it('turns no slide by the second click of a double click that has closed something', async ({
  screen,
  inShow,
}) => {
  const { addin, button, page } = inShow
  await addin.goTo(slideNumbers.vote)
  await button('发送题目').click()
  // The point is measured once, because the button is gone after the first click and the second
  // has to land on the same spot.
  const send = await middleOf(button('发送'))
  await screen.click(...send)
  await screen.click(...send)
  await button('作答情况').waitFor()
  await sleep(600)
  // A turn that must not happen cannot be awaited, so the pause before this gives a wrong one time
  // to show up. The single click that follows, at the same point, must turn again.
  expect((await addin.state()).slide).toBe(slideNumbers.vote)
  await screen.click(...send)
  await addin.until(({ slide }) => slide === slideNumbers.vote + 1)

  // The actions bar only hides.
  const fold = page.locator('.actions-bar .iconxiangxiazhankai')
  const handle = page.locator('.actions-bar .handle')
  // Pointing at the handle brings out the fold icon. The icon must then be hovered before the
  // click, or the click could pass through to the slide.
  await expect.poll(() => pointAt(screen, handle).then(() => fold.isVisible())).toBe(true)
  await expect.poll(() => pointAt(screen, fold).then(() => isHovered(fold))).toBe(true)
  const end = await middleOf(fold)
  await screen.click(...end)
  await screen.click(...end)
  await page.locator('.actions-bar .tab').waitFor()
  await sleep(600)
  expect((await addin.state()).slide).toBe(slideNumbers.vote + 1)

  // Whoever is back on the slide can turn as fast as they like, also past the button that was pressed.
  await addin.goTo(slideNumbers.fillBlank)
  // Taken before the panel opens, while the button is still in its place.
  const publish = await middleOf(button('发送题目'))
  await expect
    .poll(() => pointAt(screen, button('发送题目')).then(() => isHovered(button('发送题目'))))
    .toBe(true)
  await screen.click(...publish)
  await button('发送').waitFor()
  await screen.press('Escape')
  await button('发送').waitFor({ state: 'detached' })
  const slide = page.locator('#J_addin')
  // The page must have seen the pointer on the slide itself before the clicks. Both then count,
  // which leads from `fillBlank` to `fillBlank + 2`.
  await moveOnto(screen, slide)
  await screen.click(...(await middleOf(slide)))
  await button('发送题目').waitFor({ state: 'detached' })
  await screen.click(...(await middleOf(slide)))
  await addin.until(({ slide: shown }) => shown === slideNumbers.fillBlank + 2)
})

it('still presses the button under a mouse that has not moved since the results closed', async ({
  screen,
  inShow,
}) => {
  const { addin, button, page } = inShow
  await addin.goTo(slideNumbers.multipleChoice)
  await button('发送题目').click()
  await button('发送').click()
  // Both rounds click this stored point and nothing points at the button again in between. The
  // second round thus presses it with a mouse that has stayed where it was.
  const results = await middleOf(button('作答情况'))
  await pointAt(screen, button('作答情况'))
  await expect.poll(() => isHovered(button('作答情况'))).toBe(true)
  for (let time = 1; time <= 2; time++) {
    await screen.click(...results)
    await page.locator('.objective-result').waitFor()
    await screen.press('Escape')
    await page.locator('.objective-result').waitFor({ state: 'detached' })
    await sleep(800)
  }
})

it('repeats its slide after a lost connection, also if the phone has had the show announced again', async ({
  inShow: { addin, lessonId },
  school,
}) => {
  await addin.goTo(slideNumbers.vote)
  const announced = async () => (await school.received()).filter(({ op }) => op === 'showpresentation').length
  // Counted beforehand, since the show has been announced already. The push must add exactly one
  // announcement.
  const before = await announced()
  await school.push(lessonId, { op: 'tryshowpresentation' })
  await expect.poll(announced).toBe(before + 1)
  // Its slide follows a second later, and once more when it has been shown for a while.
  await expect
    .poll(async () => (await school.received()).at(-1))
    .toMatchObject({ op: 'slidenav', to: slideNumbers.vote, im: false })
  // Marks the end of what has arrived so far. Without it, an earlier `slidenav` to the same slide
  // would satisfy the check after the cut.
  const sent = (await school.received()).length
  await school.control('cut', { lessonId })
  await expect
    .poll(async () => (await school.received()).slice(sent))
    .toContainEqual(expect.objectContaining({ op: 'slidenav', to: slideNumbers.vote }))
})

it('lies on the display of the show, at 150 %', async ({ rig }) => {
  // Two displays of 1280x720 at a factor of 1.5 take 1920x1080 pixels each, which makes 3840x1080
  // side by side. The page reports unscaled units, so the second display starts at 1280 there but
  // at pixel 1920 in screenshots.
  const screen = await rig.screen('3840x1080')
  const { addin, page } = await rig
    .inLesson({
      args: ['--force-device-scale-factor=1.5'],
      env: { LUMORA_DISPLAYS: '1280x720+0+0 1280x720+1280+0' },
    })
    .then(async client => ({ page: client.page, addin: await rig.addin(client) }))
  await addin.press('use-display', { display: 1 })
  await addin.startShow()
  await expect
    .poll(() => page.evaluate(() => [screenX, screenY, innerWidth, innerHeight]))
    .toEqual([1280, 0, 1280, 720])

  await addin.goTo(slideNumbers.video)
  // Native controls are drawn over the picture and could change the colours at the sampled
  // corners.
  await page.locator('video').evaluate((video: HTMLVideoElement) => (video.controls = false))
  await page.locator('.library-video .play').click()
  // The box is black on the slide, and the video blue.
  const [left, top, right, bottom] = [1920 + 640, 260, 1920 + 1792, 908]
  await expect
    .poll(async () => {
      const shot = await screen.screenshot()
      // Needs a strong last channel and a weak first one. Black fails the first condition with 0,
      // and the paper colour fails the second with 251.
      const isVideo = (x: number, y: number) => shot.pixel(x, y)[2] > 60 && shot.pixel(x, y)[0] < 100
      // Samples two opposite corners a few pixels inside the box, and the next line does the same
      // just outside. A video that is too small, too large or shifted fails one of the four.
      const inside = [isVideo(left + 2, top + 2), isVideo(right - 3, bottom - 3)]
      return [...inside, shot.color(left - 2, top - 2), shot.color(right + 1, bottom + 1)]
    })
    .toEqual([true, true, paper, paper])

  // The slide is 960 by 540, with its submit box at 760, 440.
  await addin.goTo(slideNumbers.singleChoice)
  // The slide is scaled by 1280 / 960, that is 4/3: 760 becomes 1013.3 and 440 becomes 586.7,
  // rounded to 1013 and 587. The display factor does not enter, because the box is in CSS pixels.
  const { x, y } = (await page.getByRole('button', { name: '发送题目' }).boundingBox())!
  expect([Math.round(x), Math.round(y)]).toEqual([1013, 587])
})

it('plays the media of a slide for the remote and the phone, and says when it cannot', async ({
  inShow,
  school,
}) => {
  const { addin, page, lessonId } = inShow
  const isPaused = (kind: string) => page.locator(kind).evaluate((media: HTMLMediaElement) => media.paused)

  await addin.goTo(slideNumbers.video)
  await page.getByText('弹簧振子的运动').waitFor()
  await school.push(lessonId, { op: 'videocontrol', pptshapeid: 7 })
  await expect
    .poll(() => page.locator('video').evaluate((video: HTMLVideoElement) => video.currentTime))
    .toBeGreaterThan(0)
  await expect.poll(async () => JSON.stringify(await school.log())).toContain('videostatuschanged')
  // The same message toggles: the first one started the video, and this one pauses it.
  await school.push(lessonId, { op: 'videocontrol', pptshapeid: 7 })
  await expect.poll(() => isPaused('video')).toBe(true)
  // A quote and a bracket in the id would break an attribute selector that took them unescaped.
  // The list the add-in received must hold this one message alone, so the two for shape 7 were
  // handled without it.
  await school.push(lessonId, { op: 'videocontrol', pptshapeid: 'a"]' })
  await expect.poll(() => addin.received('videocontrol')).toMatchObject([{ pptshapeid: 'a"]' }])

  // Set before the slide opens, so that its request for the audio meets the error.
  await school.fail('/api/OVVideoInfo', { status: 500 })
  await addin.goTo(slideNumbers.audio)
  await page.locator('.library-audio .play').click()
  await page.getByText('该音频无法播放').waitFor()
  await page.locator('.library-audio audio').waitFor() // once the service answers
})

it('gives an outside player the clicks on it, and keeps the keys', async ({ screen, inShow, school }) => {
  const { addin, page, lessonId: lessonid } = inShow
  // Answers for the player without the network. The checkbox fills most of the frame, so a click
  // that reaches the player leaves a state that can be read.
  await page.route('https://player.youku.com/**', route =>
    route.fulfill({
      contentType: 'text/html',
      body: '<!doctype html><input type="checkbox" style="width:90vw;height:90vh">',
    }),
  )
  const { presentationId: presentation } = await addin.state()
  const shapes = [{ URL: 'lumo://ykvideo/id/a', PPTShapeId: 1, Left: 200, Top: 100, Width: 400, Height: 300 }]
  await expect.poll(() => addin.received('activate')).toHaveLength(2)
  // The add-in's repeat of its own slide would replace ours.
  await expect.poll(async () => JSON.stringify(await school.log())).toContain('"im":false')
  // Replaces the slides under the id of the running show, then moves to slide 1 so that the client
  // displays the new shape. The order matters, since the move refers to a slide from the first
  // message.
  await addin.send(
    { op: 'showpresasync', presentation: { presentationId: presentation, slides: [{ id: 1, shapes }] } },
    { op: 'slidenav', lessonid, presentation, to: 1, slideid: 1, total: 0, im: true },
  )
  const play = page.frameLocator('iframe').getByRole('checkbox')
  await play.waitFor()

  // This point is beside the player, where the frame must let clicks through. The next one is over
  // it, where the frame must take them.
  await screen.point(100, 100)
  await page.locator('iframe.click-through').waitFor()
  await screen.point(790, 500)
  await page.locator('iframe:not(.click-through)').waitFor()
  // The random offset of 0 to 20 pixels makes nearly each retry a real move. Pointing twice at the
  // same place would not be noticed.
  await expect
    .poll(() => screen.point(790 + Math.round(Math.random() * 20), 510).then(() => isHovered(play)))
    .toBe(true)
  await screen.click(800, 500)
  await expect.poll(() => play.isChecked()).toBe(true)
  expect(await addin.state()).toMatchObject({ slide: 1 })

  // A click in a frame gives it the focus. The key is pressed only after the page has taken the
  // focus back, otherwise the player would receive it.
  await page.waitForFunction(() => document.activeElement === document.body)
  await screen.press('PageDown')
  await addin.until(({ slide }) => slide === 2)
})

it('follows the display of the show, and takes a tap on a control only from there', async ({ rig }) => {
  const screen = await rig.screen('3200x1080')
  // The variable holds a path here instead of a layout, so the displays can change while the
  // client is running.
  const displays = join(await rig.folder(), 'displays')
  const both = '1:1920x1080+0+0 2:1280x720+1920+0'
  await writeFile(displays, both)
  const client = await rig.inLesson({ env: { LUMORA_DISPLAYS: displays } })
  const { page } = client
  const addin = await rig.addin(client)
  await addin.press('use-display', { display: 1 })
  await addin.startShow()
  const place = () => page.evaluate(() => [screenX, innerWidth])
  await expect.poll(place).toEqual([1920, 1280])
  await expect.poll(() => addin.received('activate')).toHaveLength(2)

  // The laptop's lid is closed and opened.
  await writeFile(displays, '2:1280x720+0+0')
  await expect.poll(place).toEqual([0, 1280])
  // The client must have registered the single display before the second returns, otherwise the
  // two changes could merge into one.
  await expect.poll(async () => (await client.state())['displays']).toHaveLength(1)
  await writeFile(displays, both)
  await expect.poll(place).toEqual([1920, 1280])
  // Dispatched in the page, so the bar folds without the real pointer being moved there.
  await page.locator('.actions-bar .iconxiangxiazhankai').dispatchEvent('click')
  const tab = page.locator('.actions-bar .tab')
  const clicks = () => client.output.filter(line => line.includes('"type":"mouseclick"'))

  // A finger does not hover, so the page gets no pointer moves.
  await client.send('set-ignore-mouse-events', { ignore: true })
  await client.send('add-iohook')
  // Clicks on the first display until the client prints one, which proves that the hook is running
  // before anything depends on it.
  await expect.poll(() => screen.click(1500, 900).then(clicks)).not.toEqual([])
  // The tab's place is measured only after the animations of its parent have finished, since a
  // moving tab would give a wrong point.
  await tab.evaluate(one => Promise.all(one.parentElement!.getAnimations().map(({ finished }) => finished)))
  const [x, y] = await middleOf(tab)
  // Without the display's offset this hits the first display, at the place the tab has within its
  // own window. The click must be reported, yet leave the tab alone. Adding 1920 below hits the
  // real tab.
  await screen.click(x, y)
  await expect.poll(() => clicks().at(-1)).toContain(`"x":${x},`)
  expect(await tab.count()).toBe(1)

  await screen.click(1920 + x, y)
  await tab.waitFor({ state: 'detached' })
})

it('turns the slide on a swipe, and passes a tap through unless it is on a control', async ({
  screen,
  inShow,
}) => {
  const { addin, page } = inShow
  const devtools = await page.context().newCDPSession(page)
  await expect.poll(() => addin.received('activate')).toHaveLength(2)
  await page.locator('.actions-bar .iconxiangxiazhankai').dispatchEvent('click')
  const tab = page.locator('.actions-bar .tab')
  const slide = page.locator('#J_addin')

  // Goes from `from` to `to` at a fixed height. 500 to 300 turns forward, 300 to 500 turns back,
  // and 300 to 300 covers no distance and is a tap.
  async function touch(from: number, to: number): Promise<void> {
    // The page gets touches only while click-through is off, as it is after a control has been used.
    await moveOnto(screen, slide)
    await expect.poll(() => pointAt(screen, tab).then(() => isHovered(tab))).toBe(true)
    await devtools.send('Input.dispatchTouchEvent', {
      type: 'touchStart',
      touchPoints: [{ x: from, y: 500 }],
    })
    await devtools.send('Input.dispatchTouchEvent', { type: 'touchMove', touchPoints: [{ x: to, y: 500 }] })
    await devtools.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] })
  }
  await touch(500, 300)
  await addin.until(({ slide }) => slide === 2)
  await touch(300, 500)
  await addin.until(({ slide }) => slide === 1)
  // Listening starts before the touch, because a console message that came earlier would be
  // missed.
  const tapped = page.waitForEvent('console', message => message.text() === '事件穿透: tap')
  await touch(300, 300)
  await tapped
  await expect.poll(() => addin.received('activate')).toHaveLength(3)

  // A finger does not hover, so the page gets no pointer moves. The pointer is there already.
  await expect.poll(() => pointAt(screen, tab).then(() => isHovered(tab))).toBe(true)
  await inShow.send('set-ignore-mouse-events', { ignore: true })
  const [x, y] = await middleOf(tab)
  // `jitter` still has the value of the last `pointAt`, so the click falls exactly where the
  // pointer rests and causes no move.
  await screen.click(x + jitter, y)
  await tab.waitFor({ state: 'detached' })
  expect(inShow.output.join('\n')).toContain('"type":"mouseclick"')
})

async function middleOf(element: Locator): Promise<[x: number, y: number]> {
  // The box is null for an element that is not rendered, and the test then fails here. A box at
  // 100 with a width of 45 gives 122.5, rounded to 123, as the pointer goes to whole pixels.
  const box = (await element.boundingBox())!
  return [Math.round(box.x + box.width / 2), Math.round(box.y + box.height / 2)]
}

let jitter = 0
/** Each time a pixel further or back: a pointer that does not move is not noticed again. */
async function pointAt(screen: Screen, element: Locator): Promise<void> {
  const [x, y] = await middleOf(element)
  jitter = 1 - jitter
  await screen.point(x + jitter, y)
}
/**
 * Until the page has heard of it. Where the window lets clicks through, the page hears of moves but hovers nothing. The
 * first move can lead to where the mouse is already, which is none.
 */
async function moveOnto(screen: Screen, element: Locator): Promise<void> {
  // The listener is installed before the pointer moves, and the returned handle keeps pointing at
  // the live object in the page. Only the element itself counts as a target, not its children.
  const last = await element.evaluateHandle(one => {
    const last = { isOnIt: false }
    addEventListener('pointermove', ({ target }) => (last.isOnIt = target === one))
    return last
  })
  await expect
    .poll(() => pointAt(screen, element).then(() => last.evaluate(({ isOnIt }) => isOnIt)))
    .toBe(true)
}
/**
 * Also true while a descendant of the element is hovered.
 */
const isHovered = (element: Locator) => element.evaluate(one => one.matches(':hover'))
