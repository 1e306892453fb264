/*
 * Tests teaching with decks from the courseware library: playing one through, resuming it after
 * edits and restarts, changing between it and a PowerPoint show, and showing one whose content
 * carries scripts. A deck is opened by its title, then followed by the page number on screen and
 * by the messages and pictures that the school's service has received. The presentation's id tells
 * whether a deck was resumed or created anew. Routes held by a promise put slow answers at a
 * chosen moment.
 */
import type { Presentation } from '@/shared/records/presentation'
import type { Page } from 'playwright-core'
import { entry, picture, text, box } from '../../service/areas/courseware-library/shapes'
import { slideNumbers } from '../support/addin'
import type { ClientUnderTest } from '../support/client'
import { openLibrary, showDeck } from '../support/decks'
import { expect, it } from '../support/fixtures'
import { enterLesson } from '../support/lesson'
import { pageStore } from '../support/page-store'
import type { School } from '../support/school'
import { covers } from '../support/slides'

const physics = '机械振动与简谐运动'

/**
 * True from the first finished upload on, so it says nothing about a second deck shown in the same
 * test.
 */
const isUploaded = async (school: School) =>
  (await school.received()).some(message => message.op === 'presentationupdated' && message.datacompleted)

/**
 * Names the deck that is open now. Tests that go on to another deck or show keep the value first,
 * to compare it later.
 */
const presentationId = async (client: ClientUnderTest) =>
  ((await client.state())['lesson'] as { presentation: string }).presentation

/**
 * Puts the key straight into the page's store instead of pressing it on the keyboard. The key is
 * pasted between single quotes into the script, so it must not contain one.
 */
const pressRemote = (page: Page, key: string) =>
  page.evaluate(`(async () => (await ${pageStore}).dispatch('setKeyCode', '${key}'))()`)

const stage = (page: Page) => page.locator('.lesson-collection .slide-box')
/**
 * Without exact, 1/12 would also be found in 11/12.
 */
const shows = (page: Page, position: string) =>
  page.locator('.page-number').getByText(position, { exact: true }).waitFor()

/** The share of the pixels in which a stored picture clearly differs from the slide on screen. */
async function difference(page: Page, url: string): Promise<number> {
  // Whatever lies over the slide is hidden for the screenshot, since the stored picture shows the
  // slide alone.
  const style =
    '.teacher-index > :not(.lesson-collection), .fullscreen-bar { visibility: hidden !important; opacity: 0 !important }'
  // Disabled animations are brought to their end, so a build is not compared while half faded in.
  const screenshot = await stage(page).screenshot({ style, animations: 'disabled' })
  return page.evaluate(
    async urls => {
      // Both pictures are scaled to one small size, which makes their values comparable one by one
      // and evens out fine differences at the edges of letters.
      const size = { resizeWidth: 160, resizeHeight: 90, resizeQuality: 'high' } as const
      const [one, other] = await Promise.all(
        urls.map(async url => {
          const context = new OffscreenCanvas(160, 90).getContext('2d')!
          context.drawImage(await createImageBitmap(await (await fetch(url)).blob(), size), 0, 0)
          return context.getImageData(0, 0, 160, 90).data
        }),
      )
      // Counts colour values, four to a pixel: 160 × 90 × 4 = 57,600. A limit of 0.001 thus lets
      // at most 57 of them differ by more than 64.
      return one!.filter((value, index) => Math.abs(value - other![index]!) > 64).length / one!.length
    },
    [url, `data:image/png;base64,${screenshot.toString('base64')}`],
  )
}

it('teaches a deck: links, builds with their pictures, media and a problem', async ({ rig, school }) => {
  const opened = await rig.fakeProgram('xdg-open')
  const client = await rig.inLesson()
  const { page, button, lessonId } = client
  const student = await school.checkIn('王梓涵', client.inviteCode)
  await openLibrary(client)
  await showDeck(client, physics)
  await expect.poll(() => isUploaded(school)).toBe(true)
  // Fetched as the student, so the pictures compared below are those that the class gets.
  const { data } = await student.phone.get<Presentation>(
    `/api/v3/lesson/presentation/fetch?presentation_id=${await presentationId(client)}`,
  )

  await page.keyboard.press('ArrowRight')
  await stage(page)
    .getByRole('link', { name: /resonance/ })
    .click()
  await expect.poll(opened).toEqual(['https://www.lumora.example/help?topic=resonance'])
  await stage(page).getByRole('link').first().click()
  await shows(page, '3/12')

  const video = '**/oscillator.mp4'
  // The first attempt to play must fail and show its message. Once the route is removed, the
  // second press of confirm plays the video.
  await page.route(video, route => route.abort())
  // Paragraphs and bullets; groups in the deck's own font; exits.
  for (const slide of data.slides.slice(2, 5)) {
    // The slice holds slides 3 to 5, and the page stands on 3 when the loop begins.
    const steps = slide.shapes!.filter(shape => 'step' in shape)
    expect(steps.length).toBeGreaterThan(2)
    for (const { cover } of steps) {
      // A step's cover shows the slide before the next press. The first is compared with nothing
      // pressed yet, and the press after the last one turns the page, so three slides end on 6/12.
      await expect.poll(() => difference(page, cover)).toBeLessThan(0.001)
      await page.keyboard.press('ArrowRight')
    }
  }

  await shows(page, '6/12')
  await pressRemote(page, 'confirm')
  await page.getByText('该视频无法播放').waitFor()
  await page.unroute(video)
  await pressRemote(page, 'confirm')
  await expect
    .poll(() =>
      stage(page)
        .locator('video')
        .evaluate((video: HTMLVideoElement) => video.currentTime),
    )
    .toBeGreaterThan(0)
  // A click on its time line leaves the player the arrow keys, but not the remote's.
  const player = stage(page).locator('video')
  const { x, y, width, height } = (await player.boundingBox())!
  // The point is halfway along the player and 18 pixels above its lower edge, on the time line.
  // The click moves playback to about the middle, which the check for more than 5 seconds
  // confirms.
  await page.mouse.click(x + width / 2, y + height - 18)
  const goesOn = () =>
    player.evaluate((video: HTMLVideoElement) => video.currentTime > 5 && !video.paused && !video.seeking)
  await expect.poll(goesOn).toBe(true)
  // The player takes ArrowLeft for itself. If the key turned the page back as well, PageDown would
  // not arrive at 7/12.
  for (const key of ['ArrowLeft', 'PageDown']) await page.keyboard.press(key)
  await shows(page, '7/12')
  await page.keyboard.press('PageUp')
  await shows(page, '6/12')
  await school.push(lessonId, { op: 'videocontrol', pptshapeid: 6 })
  await expect
    .poll(() =>
      stage(page)
        .locator('audio')
        .evaluate((audio: HTMLAudioElement) => audio.currentTime),
    )
    .toBeGreaterThan(0)

  // Entered backwards, a slide is fully built, and the class is told so.
  await page.keyboard.press('ArrowLeft')
  await stage(page).getByText('实际：振幅衰减').waitFor()
  // The latest slidenav message counts. Here step -1 goes with a slide whose builds are all shown,
  // and total gives their number.
  await expect
    .poll(async () => (await school.received()).findLast(({ op }) => op === 'slidenav'))
    .toMatchObject({ to: 5, step: -1, total: 2, im: false })
  // With two builds, two presses take the slide back to its beginning without leaving it.
  for (const key of ['ArrowLeft', 'ArrowLeft']) await page.keyboard.press(key)
  await stage(page).getByText('实际：振幅衰减').waitFor({ state: 'hidden' })
  await stage(page).getByText('理想：振幅不变').waitFor()

  // One problem is sent with the remote, another with the mouse.
  await school.push(lessonId, { op: 'navtoslide', to: 8 })
  await shows(page, '8/12')
  await pressRemote(page, 'longTapConfirm')
  await page.getByRole('menu').waitFor()
  await pressRemote(page, 'confirm')
  await page.locator('.lesson-unlockproblem').waitFor()
  await page.keyboard.press('ArrowDown')
  await pressRemote(page, 'confirm')
  await page.locator('.lesson-unlockproblem').waitFor({ state: 'detached' })
  // This button appears only on a slide whose question is open, so it proves that the remote has
  // sent it.
  await button('收题', stage(page)).waitFor()

  await school.push(lessonId, { op: 'navtoslide', to: 7 })
  await button('发送题目').click()
  await button('发送').click()
  await button('收题', stage(page)).click()
  await stage(page).getByText('作答结束').waitFor()
  await button('作答情况').click()
  // The array counts from 0, so slides[6] is slide 7, whose question was sent with the mouse.
  await expect.poll(client.route).toContain(`/objectiveresult/${data.slides[6]!.id}`)
})

it('browses and previews, and resumes a deck where the class was', async ({ inLesson: client, school }) => {
  const { page, button } = client
  const card = (title: string) => page.locator('.deck-card').filter({ hasText: title })
  await openLibrary(client)
  // Opened without its content, the dialog keeps the keys from its close mark.
  await page.keyboard.press('Enter')

  await card('旧版').dblclick()
  await button('知道了').click()
  await card(physics).hover()
  await button('预览', card(physics)).click()
  await page.getByRole('tab', { name: '习题（5）' }).click()
  await page.keyboard.press('ArrowDown')
  await page.locator('.dialog-preview .active').getByText('8').waitFor()
  await button('关闭', page.locator('.dialog-preview')).click()

  // A deck that does not arrive leaves the teacher in the picker.
  await school.fail('/api/web_lesson/collection_info/', { status: 500 })
  await card(physics).dblclick()
  await page.getByText('课件加载失败').waitFor()
  // The first attempt to register the deck fails, yet it must be shown and get its id by a second
  // one. That makes two requests for this deck and one for the other, the three counted at the
  // end; resuming adds none.
  await school.fail('/api/v3/lesson/presentation/new', { status: 500 })
  let release = () => {}
  // A promise runs its function at once, so release is already the real resolver when the first
  // upload is held.
  const held = new Promise<void>(resolve => (release = resolve))
  await page.route('https://upload*/**', route => held.then(() => route.continue()))
  // The wait is set up before the deck is shown, or an early upload would be missed. The dots in
  // the pattern stand for the two slashes.
  const uploading = page.waitForRequest(
    request => /^https:..upload/.test(request.url()) && request.method() === 'POST',
  )
  await showDeck(client, physics)
  await expect.poll(() => presentationId(client)).toBeTruthy()
  const first = await presentationId(client)
  await school.push(client.lessonId, { op: 'navtoslide', to: 10 })
  await shows(page, '10/12')
  // Makes sure that an upload is really pending before the deck is left.
  await uploading
  await button('退出放映').click()

  await button('切换课件').click()
  await page.getByRole('menuitem', { name: '添加课件' }).click()
  await card('Earth Science').click()
  await showDeck(client, 'The Water Cycle')
  await school.push(client.lessonId, { op: 'navtoslide', to: 4 })
  await stage(page).frameLocator('iframe').getByText('bvid = BV1cloud').waitFor()
  // The class was shown a slide whose upload was held up until the deck had been left.
  release()
  // Index 9 is slide 10, the one the class was on when the teacher left.
  await expect.poll(async () => (await covers(school, client.inviteCode, first))[9]).toBeTruthy()

  // Only the master was edited meanwhile, which has the footer of every slide.
  await school.control('deck/edit', { id: 101, masters: [] })
  await openLibrary(client)
  await card(physics).dblclick()
  await shows(page, '10/12')
  // The same id together with slideindex 10 shows that the earlier presentation goes on and no new
  // one was made.
  await expect
    .poll(async () => (await school.received()).findLast(({ op }) => op === 'showpresentation'))
    .toMatchObject({ presentation: first, slideindex: 10 })
  await stage(page).locator('[src*="footer"]').waitFor({ state: 'detached' })

  // The open deck stays as it is, although a slide before the class's was deleted.
  await school.control('deck/edit', { id: 101, order: [1, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12] })
  await openLibrary(client)
  await card(physics).dblclick()
  // That nothing changes gives no event to wait for, so a wrong reload gets a second and a half to
  // show itself.
  await page.waitForTimeout(1500)
  await shows(page, '10/12')

  // After a restart, that slide is gone, also though another lesson was entered first.
  await client.kill()
  await client.start()
  await enterLesson(client, 'WL3C4')
  await enterLesson(client)
  await openLibrary(client)
  await showDeck(client, physics)
  // Without slide 2, eleven remain, and the former slide 10 is the ninth.
  await shows(client.page, '9/11')
  // Two decks, the first of which the service could not take at once.
  expect(await client.requests('/api/v3/lesson/presentation/new')).toHaveLength(3)
})

it('goes on where a deck was, with its sent question, after PowerPoint was taught in between', async ({
  rig,
  school,
}) => {
  const client = await rig.inLesson()
  const { page, button, lessonId } = client
  const addin = await rig.addin(client)
  await addin.until(state => state.lessonId)
  await openLibrary(client)
  await showDeck(client, physics)
  await expect.poll(() => presentationId(client)).toBeTruthy()
  // Kept to prove later that the deck is still the same presentation, although PowerPoint was used
  // and a slide was added.
  const deck = await presentationId(client)
  await school.push(lessonId, { op: 'navtoslide', to: 7 })
  await button('发送题目').click()
  await button('发送').click()
  await button('收题', stage(page)).waitFor()

  await addin.startShow()
  // A colleague adds a slide meanwhile.
  await school.control('deck/edit', { id: 101, order: [1, 2, 0, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12] })
  await openLibrary(client)
  await showDeck(client, physics)
  // The new slide was put in third place, so the former slide 7, with its open question, is now 8
  // of 13.
  await shows(page, '8/13')
  await button('收题', stage(page)).click()
  await stage(page).getByText('作答结束').waitFor()
  expect(await presentationId(client)).toBe(deck)
  await expect
    .poll(async () => (await school.received()).findLast(({ op }) => op === 'showpresentation'))
    .toMatchObject({ presentation: deck, slideindex: 8 })

  // The slide of an open question is deleted while the client is down.
  await page.keyboard.press('ArrowRight')
  await button('发送题目').click()
  await button('发送').click()
  await button('收题', stage(page)).waitFor()
  await client.quit()
  await school.control('deck/edit', { id: 101, order: [1, 2, 3, 4, 5, 6, 7, 8, 10, 11, 12, 13] })
  await client.start()
  await enterLesson(client)
  await openLibrary(client)
  await showDeck(client, physics)
  await school.push(lessonId, { op: 'navtoslide', to: 7 })
  // The restarted client has a new page, so client.page is read again here; page from the top of
  // the test belongs to the closed one.
  await button('收题', stage(client.page)).click()
  await stage(client.page).getByText('作答结束').waitFor()
})

it('leaves a show alone that has gone on while a deck was loading', async ({ inShow: client }) => {
  const { page, button, addin } = client
  await addin.goTo(slideNumbers.singleChoice)
  await openLibrary(client)
  const path = '**/collection_info/'
  let answer = () => {}
  // Holds the deck's answer until the show has visibly gone on.
  const held = new Promise<void>(resolve => (answer = resolve))
  await page.route(path, route => held.then(() => route.continue()))
  await page.locator('.deck-card').getByText(physics, { exact: true }).dblclick()
  const waiting = page.getByText('正在加载，请稍候')
  await waiting.waitFor()

  await button('发送题目').click()
  await button('发送', page.getByRole('dialog')).click()
  await button('收题').waitFor()
  // Sending a problem ends the wait for the deck. Only then is the answer let through, so it comes
  // too late to replace the show.
  await waiting.waitFor({ state: 'hidden' })
  // Listening starts before the answer is released, or the response could pass unseen.
  const loaded = page.waitForResponse(path)
  answer()
  await (await loaded).finished()
  // The body has arrived by now; the pause gives the page time to act on it, which it must not do.
  await page.waitForTimeout(1500)
  expect((await addin.state()).show).toMatchObject({ stage: 'running' })
  await button('收题').waitFor()

  await openLibrary(client)
  await showDeck(client, physics)
  // With nothing done in between, the same deck does end the show. Its request is still routed,
  // but the promise is settled and lets it through at once.
  await addin.until(({ show }) => !show)
})

it('shows and uploads a deck with scripts and a missing picture, and runs nothing', async ({
  inLesson: client,
  school,
}) => {
  const { page } = client
  // Leaves a mark on the window if it runs anywhere. It is placed in an error handler, a script, a
  // link in the text, a bullet and a hyperlink area.
  const run = 'window.hacked = true'
  const markup = `<img src="x:" onerror="${run}"><script>${run}</script><a href="javascript:${run}">安全</a>`
  const Shapes = [
    text([100, 100, 600, 60], markup, { list: { BulletHtml: markup } }, { ShapeEffects: [entry(0, 'Fade')] }),
    picture([0, 300, 100, 100], 'missing.png'),
  ]
  const HyperLinks = [{ Bounds: [box([600, 200, 100, 100])], Address: `javascript:${run}` }]
  await school.control('deck', { title: 'Scripts', slides: [{ Shapes, HyperLinks }] })
  await openLibrary(client)
  await showDeck(client, 'Scripts')

  await stage(page).locator('.line').getByText('安全').waitFor()
  // A click needs exactly one match, so the anchor within the text must not count as a link. The
  // one that is left is the hyperlink area.
  await stage(page).getByRole('link').click()
  // The upload has to finish although missing.png cannot be found.
  await expect.poll(() => isUploaded(school)).toBe(true)
  // No element may keep an address or handler, not even the link just clicked.
  expect(await stage(page).locator('script, [onerror], [href]').count()).toBe(0)
  expect(await page.evaluate('window.hacked')).toBeUndefined()
})
