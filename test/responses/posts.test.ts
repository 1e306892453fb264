/*
 * Tests students' posts and short answers in the teacher's client: the wall of posts, the viewer
 * for one post, and word clouds that lead back to what was written. Content enters through
 * students' phones, and the results are read from the page, from another phone or from the
 * requests that the service received. Besides the normal path, the tests cover a message that is
 * lost, pages that are opened many times, and pictures that must not be drawn. Some of them
 * replace browser functions in the page, and each must do so before the step that it watches.
 */
import type { Locator, Page } from 'playwright-core'
import { deployment } from '@/shared/deployment'
import { useTile } from '../support/actions-bar'
import { expect, it } from '../support/fixtures'
import { slideNumbers } from '../support/addin'
import { numbered, speaker } from './students'

/**
 * The remote's long presses arrive as these combinations. They are sent through the screen, since
 * page.keyboard reaches the page alone.
 */
const longTap = { up: 'Ctrl+Shift+Alt+F6', confirm: 'Ctrl+Shift+Alt+F9' }

async function press(page: Page, ...keys: string[]): Promise<void> {
  for (const key of keys) await page.keyboard.press(key)
}

/** It is drawn in the middle. The pointer travels there, as a teacher's does. */
async function clickLargestWord(page: Page): Promise<void> {
  const { x, y, width, height } = (await page.locator('.cloud canvas').boundingBox())!
  // Starts 60 pixels beside the middle and arrives in 8 steps, so the cloud receives several moves
  // before the click and can find the word under the pointer.
  await page.mouse.move(x + width / 2 - 60, y + height / 2)
  await page.mouse.move(x + width / 2, y + height / 2, { steps: 8 })
  await page.mouse.click(x + width / 2, y + height / 2)
}

it('scrolls in all posts while new ones arrive, none twice', async ({ inLesson, school }) => {
  const { page, inviteCode, lessonId } = inLesson
  const student = await speaker(school, inviteCode)
  await student.post(...numbered(1, 45))
  await useTile(inLesson, '课堂互动', '投稿')
  const texts = () => page.locator('.post-card p').allInnerTexts()
  // The wall begins with the oldest 20 of the 45 posts.
  await expect.poll(texts).toEqual(numbered(1, 20))

  await page.locator('.post-card').nth(5).hover()
  await expect.poll(() => page.mouse.wheel(0, 5000).then(texts)).toEqual(numbered(1, 45))
  // The delay keeps a request for the list open while further posts come in, when a post could
  // easily be added twice or missed.
  await school.fail('/api/v3/lesson/tougao/list', { delayMs: 300 })
  await student.post(...numbered(46, 49))
  await expect.poll(texts).toEqual(numbered(1, 49))
  // One post at a time, each waited for, also checks the case without overlapping requests.
  for (const n of [50, 51]) {
    await student.post(`No. ${n}`)
    await expect.poll(texts).toEqual(numbered(1, n))
  }

  expect(await page.locator('.post-card .name').first().innerText()).toBe('Priya Nair')
  await school.push(lessonId, { op: 'displayname', hide: true })
  await expect.poll(() => page.locator('.post-card .name').first().innerText()).toBe('匿名')
})

it('goes through wall, viewer and cloud with the remote alone', async ({ screen, inLesson, school, rig }) => {
  const { page, button, inviteCode, route } = inLesson
  const student = await speaker(school, inviteCode)
  await student.post('函数的极限', '函数的导数')
  const phone = await rig.phone('林晓燕', { join: inviteCode })
  await useTile(inLesson, '课堂互动', '投稿')
  await page.getByText('函数的导数').waitFor()

  await press(page, 'ArrowDown', 'Enter')
  const content = page.locator('.screen-page .content')
  await expect.poll(() => content.innerText()).toBe('函数的导数')
  // This is the last post, so there is no next one until the third arrives below.
  expect(await button('下一个').isDisabled()).toBe(true)
  await press(page, 'ArrowDown', 'ArrowDown', 'Enter') // zoom in
  await student.post('third')
  await expect.poll(() => button('下一个').isDisabled()).toBe(false)
  // The growing list must not reset the zoom of the post that is open.
  expect(await content.getAttribute('style')).toContain('--scaleVal: 1.5')

  // A request that is lost changes nothing on screen.
  await page.evaluate(`{ const { send } = WebSocket.prototype
    WebSocket.prototype.send = function (message) {
      if (message.includes('sendpost')) WebSocket.prototype.send = send
      else send.call(this, message)
    } }`)
  await press(page, 'ArrowDown', 'ArrowDown', 'Enter', 'Enter')
  await page.waitForTimeout(300)
  // The notice that the class has it may appear only after the service has answered, and that
  // message never left the page.
  expect(await button('已发全班').count()).toBe(0)
  // The patch removed itself when it dropped the message, so the same two keys get through this
  // time.
  await press(page, 'Enter', 'Enter')
  await button('已发全班').waitFor()
  await phone.getByText('函数的导数').waitFor()

  await screen.press(longTap.up)
  await page.locator('.post-card').first().waitFor()
  await press(page, 'ArrowUp', 'Enter')
  await page.locator('.wordcloud-btn[aria-disabled=false]').waitFor()
  await press(page, 'Enter', 'Enter')
  await page.getByText('发送成功').waitFor()
  // The two Enters must share one picture, not two.
  expect(await inLesson.requests('/api/v3/lesson/share/screenshot')).toHaveLength(1)
  await phone.locator('.shared-picture img').waitFor()

  // Both 函数的极限 and 函数的导数 contain 函数 and "third" does not, so it is the largest word and is counted
  // twice.
  await clickLargestWord(page)
  // The cloud shows these words too, for the word under the pointer.
  await page.locator('.screen-page:not(:has(.cloud))').getByText('“函数”被提到了2次').waitFor()

  for (const [shown, next] of [
    ['.post-card mark', '#/wordcloud?'],
    ['.cloud canvas', '#/contributions'],
    ['.post-card', '#/teacher'],
  ] as const) {
    // Each long press goes back one page: from the word's posts to the cloud, to the wall, to the
    // lesson. Waiting for the page's own content first keeps a press from landing on the page
    // before it.
    await page.locator(shown).first().waitFor()
    await screen.press(longTap.confirm)
    await expect.poll(route).toContain(next)
  }
})

it('makes a cloud of short answers, whose words lead to the answers', async ({ inShow, school }) => {
  const { page, addin, inviteCode } = inShow
  const problemId = await addin.goTo(slideNumbers.shortAnswer)
  const teacher = await school.checkIn('陈志远', inviteCode)
  // The problem has to be opened for answers before the student sends one.
  await teacher.phone.post('/api/v3/lesson/problem/unlock', { problemId, limit: -1 })
  const { phone } = await speaker(school, inviteCode)
  // The second word is too long for any cloud, and its layout would freeze the page.
  const result = { content: `振幅 ${'w'.repeat(20_000)}`, pics: [{ pic: '', thumb: '' }] }
  await phone.post('/api/v3/lesson/problem/answer', { problemId, problemType: 5, dt: Date.now(), result })

  await inShow.open(`/wordcloud?type=subject&id=${problemId}`)
  await page.locator('.wordcloud-btn[aria-disabled=false]').waitFor()
  // The long word is left out, so 振幅 is the one in the middle.
  await clickLargestWord(page)
  await page.locator('.post-card', { hasText: 'Priya Nair' }).click()
  await expect.poll(inShow.route).toBe(`#/subjectivedetail/${problemId}?index=0`)
})

it('leaves no listener or interval behind when its pages are opened and left', async ({
  inLesson,
  school,
}) => {
  const { page, open, inviteCode } = inLesson
  const { phone } = await speaker(school, inviteCode)
  const { data } = await phone.post('/api/v3/lesson/tougao/add', { content: '函数的极限', picture: '' })
  // Each path has a selector that proves its content has arrived. No danmu are sent, hence the
  // empty page; the post contains 函数, so the clouds and the post search have something to show.
  const pages = {
    '/contributions': '.post-card',
    [`/contribution/${String(data['tougaoId'])}`]: '.viewer-nav',
    '/danmus': '.page__empty',
    '/wordcloud?type=post': '.cloud canvas',
    '/wordcloudpost?type=post&keyword=函数': '.post-card',
    '/wordclouddanmu?type=danmu&keyword=函数': '.rows',
  }
  // Intervals that were already running are not in the set, which does no harm because only two
  // later counts are compared.
  await page.evaluate(`{ const { setInterval: set, clearInterval: clear } = window
    window.intervals = new Set()
    window.setInterval = (...args) => { const id = set(...args); intervals.add(id); return id }
    window.clearInterval = id => { intervals.delete(id); clear(id) } }`)
  const devtools = await page.context().newCDPSession(page)

  async function visit(times: number) {
    for (let time = 0; time < times; time++) {
      for (const [path, shown] of Object.entries(pages)) {
        await open(path)
        await page.locator(shown).waitFor()
        // Dispatched directly, so the click does not depend on where the pointer is or on what
        // covers the button.
        await page.locator('.screen-page .close').dispatchEvent('click')
        await page.locator('.screen-page').waitFor({ state: 'detached' })
      }
    }
  }
  async function listeners(): Promise<number> {
    // Listeners of nodes that are merely waiting to be collected would be counted too.
    await devtools.send('HeapProfiler.collectGarbage')
    return (await devtools.send('Memory.getDOMCounters')).jsEventListeners
  }
  const intervals = () => page.evaluate<number>('intervals.size')

  // Two rounds first, so that what is created once and kept is already in the numbers to compare
  // with.
  await visit(2)
  const first = { listeners: await listeners(), intervals: await intervals() }
  // Ten more rounds: a page that leaves one listener per visit adds 10 and misses the limit below.
  await visit(10)
  expect(await intervals()).toBe(first.intervals)
  // A request holds listeners until it is answered; a leak would add at least one for each visit.
  await expect.poll(listeners).toBeLessThan(first.listeners + 10)
})

it('draws no SVG that a student names, since it could keep the page busy for ever', async ({
  inLesson,
  school,
}) => {
  const { page, inviteCode, lessonId, open } = inLesson
  // The address ends in .png, yet the picture is expected to be replaced, so the file name must
  // not decide.
  const drawing = new URL('logo.png', deployment.objectStorage.public).href
  const { phone } = await speaker(school, inviteCode)
  const avatar = { uid: 1, name: 'Mallory', nickname: 'Mallory', sid: '1', dt: Date.now(), avatar: drawing }
  await school.push(lessonId, { op: 'signin', lessonid: lessonId, ...avatar })
  const { data } = await phone.post('/api/v3/lesson/tougao/add', { content: '', picture: drawing })

  // Elsewhere than in the storage, the main process looks at the picture first.
  const load = (path: string) =>
    page.evaluate(async address => {
      const image = Object.assign(new Image(), { src: `/foreign-picture/${encodeURIComponent(address)}` })
      // decode() rejects for a picture that can't be loaded or decoded, which tells a refusal from
      // a real width such as 400.
      return image.decode().then(
        () => image.naturalWidth,
        () => 'refused',
      )
    }, `https://${deployment.editionHosts[0]}/${path}`)
  expect([await load('qr/customer-service.png'), await load('university.svg')]).toEqual([400, 'refused'])

  // The student's address must give way to an embedded drawing in three places: the avatar at
  // check-in, the wall and the viewer.
  const isReplaced = (picture: Locator) =>
    expect.poll(() => picture.getAttribute('src')).toContain('data:image/svg')
  await isReplaced(page.locator('.checkin figure', { hasText: 'Mallory' }).locator('img'))
  await open('/contributions')
  await isReplaced(page.locator('.post-card .body img'))
  await open(`/contribution/${String(data['tougaoId'])}`)
  await isReplaced(page.locator('.content img'))
})
