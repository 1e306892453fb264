/*
 * Follows danmu from a student's phone to the places where the teacher's client shows them: the
 * window over the slide show, the panel, the class screen and the word clouds. The tests send
 * numbered messages, so a gap, a repeat or a wrong order shows up as an unequal list. Real pointer
 * moves and screenshots come from the screen, because a window that lets clicks through can't be
 * judged from inside a page. Overlay windows are recognised by their route, and whether they open
 * or close follows the switches, the show and the lesson.
 */
import { useTile } from '../support/actions-bar'
import { titleSlide } from '../support/addin'
import { expect, it } from '../support/fixtures'
import { dispatchInPage } from '../support/page-store'
import { numbered, speaker } from './students'

/**
 * Would become an element if it were inserted as HTML, and its end is not a valid regular
 * expression. It must therefore come through as plain text wherever it is shown or searched for.
 */
const markup = '<img src=x onerror=alert(1)> c++('

it('flies danmu over the slide show, which stays visible and takes the clicks', async ({
  screen,
  inShow,
  school,
}) => {
  const { page, addin, inviteCode } = inShow
  const student = await speaker(school, inviteCode)
  // The point lies within the upper 432 pixels that the overlay covers, so after the overlay opens
  // the slide's colour is seen through it.
  const slideShows = () =>
    expect.poll(async () => (await screen.screenshot()).color(900, 420)).toBe(titleSlide)
  await slideShows()
  await dispatchInPage(inShow, 'setDanmuWindowStatus', 1)
  // These page coordinates are used as screen coordinates below, which holds only while the window
  // starts at the top left corner of the screen.
  const { x, y } = (await page.getByRole('switch', { name: '弹幕已关闭' }).boundingBox())!
  /** The window is click-through until the real pointer enters the panel. */
  async function enterPanel(): Promise<void> {
    await screen.point(x + 20, y + 20)
    await screen.point(x + 25, y + 25)
    // Waits until the page itself sees the pointer, since a click before that would go to whatever
    // lies behind the window.
    await page.locator('.lesson-danmus:hover').waitFor()
  }
  await enterPanel()
  await page.waitForTimeout(500)
  await screen.click(x + 30, y + 25)
  await page.getByRole('switch', { name: '弹幕已开启' }).waitFor()
  // Sent before the overlay is ready. It has to be kept and shown later, as the wait for this text
  // checks.
  await student.danmu('while the window loads')

  const overlay = await inShow.window('#/danmulive?show=1')
  await overlay.getByText('老师已开启弹幕').waitFor()
  await overlay.getByText('while the window loads').waitFor()
  await expect
    .poll(() => overlay.evaluate('[screenX, screenY, innerWidth, innerHeight]'))
    .toEqual([0, 0, 1920, 432])
  await slideShows()

  // Measured by the page's own clock: a comment covers the stage and its own width in (stage ÷ speed) seconds.
  async function speedOf(text: string): Promise<number> {
    await student.danmu(text)
    return overlay.getByText(text).evaluate(async comment => {
      // The frame's timestamp and the position are taken together, so a slow frame changes both
      // and does not distort the speed.
      const sample = async () =>
        [await new Promise(requestAnimationFrame), comment.getBoundingClientRect().x] as const
      const [start, from] = await sample()
      await new Promise(done => setTimeout(done, 500))
      const [end, to] = await sample()
      // Pixels per millisecond times 1000, scaled to the stage alone. On a stage of 1920 a comment
      // 480 wide has 2400 to cover; if it moves at 225 pixels a second, the result is 225 × 1920 ÷
      // 2400 = 180.
      return (((from - to) / (end - start)) * 1000 * innerWidth) / (innerWidth + comment.clientWidth)
    })
  }
  // A notice stays readable.
  await school.fail('/api/v3/lesson/danmu/send', { status: 500 })
  await page.getByPlaceholder('请输入(最多50个字)').fill(markup)
  await page.keyboard.press('Enter')
  // The overlay ends at 432, so a notice that starts below it is not crossed by danmu.
  expect((await page.getByText('发送失败！').boundingBox())!.y).toBeGreaterThan(432)

  // A precision of -1 allows a difference of less than 5, so 175 fails and 176 passes.
  expect(await speedOf(markup)).toBeCloseTo(180, -1)
  await inShow.dispatch('setNormalSet', { SpeedRatio: 0.115 })
  expect(await speedOf('faster')).toBeCloseTo(280, -1)

  // Rectangles of comments that are on the stage together.
  await student.danmu(...numbered(1, 60))
  // Wait for the stage to fill, as an almost empty one would show no overlaps whatever the layout
  // did.
  await overlay.getByText('No. 20', { exact: true }).waitFor()
  const overlaps = () =>
    overlay.locator('.stage').evaluate(stage => {
      const boxes = [...stage.children].map(comment => comment.getBoundingClientRect())
      // Counts the comments that overlap a later one, so a pair counts once and none is compared
      // with itself. Touching edges don't count: a right edge at 100 and a left edge at 100 are
      // not an overlap.
      return boxes.filter((one, index) =>
        boxes.some(
          (other, place) =>
            place > index &&
            one.left < other.right &&
            other.left < one.right &&
            one.top < other.bottom &&
            other.top < one.bottom,
        ),
      ).length
    })
  expect(await overlaps()).toBe(0)

  await screen.point(880, 200)
  await expect
    .poll(async () => {
      // Clicks again on each poll until the lesson reports a later slide, so a single click that
      // comes too early does no harm.
      await screen.click(900, 200)
      return ((await inShow.state())['lesson'] as { si: number }).si
    })
    .toBeGreaterThan(1)
  // The slide changed through the click on the show itself, not through a command from the client.
  expect(await addin.received('next')).toEqual([])

  // Moves of the real pointer during Playwright's click would drag the panel.
  await enterPanel()
  await page.getByRole('switch', { name: '弹幕滚动开' }).click()
  await expect.poll(() => overlay.isClosed()).toBe(true)
  await page.getByRole('switch', { name: '弹幕滚动关' }).click()
  // The window opened with show=1 when danmu were switched on. Opened again while they are on, it
  // has show=0.
  const again = await inShow.window('#/danmulive?show=0')
  // The end of the show minimises the lesson. Danmu go with it, and come back with it.
  await addin.press('end-show')
  await expect.poll(() => again.isClosed()).toBe(true)
  await inShow.send('show-main-window')
  const afterShow = await inShow.window('#/danmulive?show=0')
  // Attached is enough here, because an empty stage may have no size and would then not count as
  // visible.
  await afterShow.locator('.stage').waitFor({ state: 'attached' })
  await student.danmu('still here')
  await afterShow.getByText('still here').waitFor()
  await school.push(inShow.lessonId, { op: 'lessonfinished' })
  await expect.poll(() => afterShow.isClosed()).toBe(true)
})

it('pages the panel back without repeats, sends, and shows a danmu on screen', async ({
  inLesson,
  school,
}) => {
  const { page, button, inviteCode, lessonId } = inLesson
  const student = await speaker(school, inviteCode)
  await inLesson.dispatch('setRollDanmu', false)
  await useTile(inLesson, '课堂互动', '弹幕')
  await page.getByRole('switch', { name: '弹幕已关闭' }).click()
  await page.getByRole('switch', { name: '弹幕已开启' }).waitFor()
  await button('最小化', page.locator('.lesson-danmus')).click()
  await student.danmu(...numbered(1, 30))
  // The panel is minimised, yet the lesson's state must go on collecting.
  await expect.poll(async () => (await inLesson.state())['danmus']).toHaveLength(30)

  await button('弹幕', page.locator('.danmu-button')).click()
  const bubbles = page.locator('.bubbles li')
  const texts = () => bubbles.allInnerTexts()
  // Opens with the newest 20 of the 30, in the order they were sent.
  await expect.poll(texts).toEqual(numbered(11, 30))
  // These shift the service's pages by more than one page.
  await student.danmu(...numbered(31, 55))
  // The spaces around the text must be gone in the list below.
  await page.getByPlaceholder('请输入(最多50个字)').fill(` ${markup} `)
  await school.fail('/api/v3/lesson/danmu/send', { status: 500 })
  await page.keyboard.press('Enter')
  await page.getByText('发送失败！').waitFor()
  // Enter alone sends it again, so the failed text must have stayed in the field.
  await page.keyboard.press('Enter')
  await page.locator('.bubbles').getByText(markup).waitFor()
  await page.locator('.bubbles').hover()
  // If a page holds 20, the 26 newer messages turn page 2 from No. 1 to 10 into No. 17 to 36.
  // Asking by page number and appending blindly would therefore repeat some; the exact list rules
  // that out.
  await expect.poll(() => page.mouse.wheel(0, -3000).then(texts)).toEqual([...numbered(1, 55), markup])

  const bubble = page.locator('.speech-bubble')
  for (let time = 0; time < 2; time++) {
    await bubbles.last().dblclick()
    expect(await bubble.innerText()).toBe(markup)
    await button('返回').click()
  }
  await page.keyboard.press('ArrowDown')
  await page.keyboard.press('Enter')
  expect(await bubble.innerText()).toBe('No. 55')

  // Another cloud replaces the one that is shown, and each closes with one click.
  await button('生成词云').click()
  await page.locator('.cloud canvas').waitFor()
  const clouds = () => inLesson.requests('/api/v3/lesson/danmu/wordcloud/list')
  await button('生成词云').click()
  await expect.poll(clouds).toHaveLength(2)
  const cloud = (await page.locator('.cloud canvas').boundingBox())!
  const panel = (await page.locator('.lesson-danmus').boundingBox())!
  // The cloud must lie beside the panel and still within the window, covering neither the messages
  // nor being cut off.
  expect(cloud.x).toBeGreaterThanOrEqual(panel.x + panel.width)
  expect(cloud.x + cloud.width).toBeLessThanOrEqual(await page.evaluate(() => innerWidth))
  // No post was sent in this lesson, so a cloud of posts has nothing to draw and the notice
  // appears.
  await school.push(lessonId, { op: 'showwordcloud', cat: 'post' })
  await page.getByText('列表空空，无法生成词云').waitFor()
  await page.keyboard.press('Enter')
  await page.locator('.cloud canvas').waitFor()
  // Encoded because a bare plus sign in a query can be read as a space.
  await inLesson.open(`/wordclouddanmu?type=danmu&num=9&keyword=${encodeURIComponent('c++(')}`)
  await page.getByText('“c++(”被提到了1次').waitFor()
  expect(await page.locator('.danmu-row mark').innerText()).toBe('c++(')
  expect(await page.locator('.danmu-row').innerText()).toBe(markup)
})

it('lists all danmu on the class screen, and asks for a page again only after a failure', async ({
  inLesson,
  school,
}) => {
  const { page, inviteCode, lessonId } = inLesson
  await dispatchInPage(inLesson, 'setSocketMsg', { op: 'turnondanmu', lessonid: lessonId })
  const student = await speaker(school, inviteCode)
  await student.danmu(...numbered(1, 65))
  await inLesson.open('/danmus')
  const rows = page.locator('.danmu-row')
  // Puts the pointer over the list for the wheel, and proves that the first page was read before
  // newer danmu shift the pages.
  await rows.getByText('No. 65').hover()
  await student.danmu(...numbered(66, 70))
  await school.fail('/api/v3/lesson/danmu/lesson/get', { status: 500 })

  const texts = () => rows.allInnerTexts()
  await expect.poll(() => page.mouse.wheel(0, 3000).then(texts)).toEqual(numbered(1, 65).toReversed())
  await page.waitForTimeout(500)
  const requests = await inLesson.requests('/api/v3/lesson/danmu/lesson/get')
  // Page 2 appears twice because its first request failed. The 70 danmu in pages of 20 end with
  // page 4, and the wait above gives a needless fifth request time to show.
  expect(requests.map(({ query }) => Number(query['pageNum']))).toEqual([1, 2, 2, 3, 4])
})

it('switches danmu only on the echo, but starts a new word cloud at once', async ({ inLesson }) => {
  const { page } = inLesson
  await useTile(inLesson, '课堂互动', '弹幕')
  // Holds back the one message that switches danmu on, until release() sends it over the same
  // socket. In between, the word cloud must already have been reset while the switch still shows
  // off.
  await page.evaluate(`{ const { send } = WebSocket.prototype
    WebSocket.prototype.send = function (message) {
      const isHeld = this.url.endsWith('/wsapp/') && message.includes('turnondanmu')
      if (isHeld) window.release = () => send.call(this, message)
      else send.call(this, message)
    } }`)
  await page.getByRole('switch', { name: '弹幕已关闭' }).click()
  await expect.poll(() => inLesson.requests('/api/v3/lesson/danmu/wordcloud/clean')).toHaveLength(1)
  await page.waitForTimeout(300)
  expect(await page.getByRole('switch', { name: '弹幕已开启' }).count()).toBe(0)
  await page.evaluate('release()')
  await page.getByRole('switch', { name: '弹幕已开启' }).waitFor()
})

it('embeds the overlay on Windows 7 during a meeting', async ({ inLesson, school }) => {
  const { page, lessonId } = inLesson
  await dispatchInPage(inLesson, 'setIsWin7', true)
  await dispatchInPage(inLesson, 'setEnableTXMeet', true)
  await school.push(lessonId, { op: 'turnondanmu' })
  await page.locator('.danmu-live').getByText('老师已开启弹幕').waitFor()
  // Once the meeting is over, the overlay moves from the page to a window of its own, and the two
  // must not be shown together.
  await dispatchInPage(inLesson, 'setEnableTXMeet', false)
  await inLesson.window('#/danmulive?show=0')
  expect(await page.locator('.danmu-live').count()).toBe(0)
})
