/*
 * Checks how a PDF opened in the client turns into a stored presentation: when it is created, in
 * which batches the page pictures follow, and what happens when the document, the storage or the
 * service fails. The outcome is read from two sides, the requests that the client has made and the
 * covers that the school holds. Routes in the page slow down or cut the uploads, so a test must
 * lift them before it can expect the remaining pictures.
 */
import { setTimeout as sleep } from 'node:timers/promises'
import type { Page } from 'playwright-core'
import { box, writePdf, type PdfPage } from '../../scripts/pdf-writer'
import { samplePdf } from '../../scripts/sample-pdf'
import { pressBar } from '../support/actions-bar'
import type { ClientUnderTest } from '../support/client'
import { expect, it } from '../support/fixtures'
import { covers, coversOn, openPdf, showPdf } from '../support/slides'

const path = '/api/v3/lesson/presentation'

const bodies = async (client: ClientUnderTest, call: string) =>
  (await client.requests(`${path}/${call}`)).map(
    ({ body }) => body as { title: string; slides: { cover: string }[] },
  )

/** A stored picture's proportions, and the strongest colour channel near its bottom right corner. */
const describePicture = (page: Page, url: string) =>
  page.evaluate(async url => {
    if (!url) return 'none'
    const picture = await createImageBitmap(await (await fetch(url)).blob())
    const context = new OffscreenCanvas(1, 1).getContext('2d')!
    // Moves the picture up and to the left until the canvas's single pixel shows the point five
    // pixels from the right and bottom edges. A margin around a wrongly shaped page would show its
    // own colour there.
    context.drawImage(picture, 5 - picture.width, 5 - picture.height)
    const channels = [...context.getImageData(0, 0, 1, 1).data.slice(0, 3)]
    // A red page of 960 by 540 gives "1.8 f00". Splitting the channels at the middle of their
    // range leaves room for small colour changes by compression.
    return `${(picture.width / picture.height).toFixed(1)} ${channels.map(value => (value > 128 ? 'f' : '0')).join('')}`
  }, url)

const filled = (color: string, size: PdfPage['size'] = [960, 540]): PdfPage => ({
  content: box(0, 0, ...size, color),
  size,
})

it('creates the presentation after three pages and sends the rest in batches', async ({ inLesson }) => {
  await openPdf(inLesson, { pages: 25 })
  await expect.poll(async () => (await bodies(inLesson, 'new')).length).toBe(1)
  const [created] = await bodies(inLesson, 'new')
  // The creation already lists all 25 slides, but only the first three have a cover.
  expect(created!.slides.map(({ cover }) => Boolean(cover))).toEqual(
    Array.from({ length: 25 }, (_, index) => index < 3),
  )
  const updates = async () => (await bodies(inLesson, 'update-slides')).map(({ slides }) => slides.length)
  await expect.poll(updates).toContain(7)
  await expect.poll(updates).toContain(10)
  // Three pages went with the creation, so 22 remain: 7 bring the total to 10, 10 more to 20, and
  // the last 5 to 25.
  await expect.poll(updates).toEqual([7, 10, 5])
})

it('stores each page in its own shape, and none of a document that was replaced', async ({
  inLesson,
  school,
}) => {
  const { page, inviteCode } = inLesson
  // Magenta occurs in no page of the second document, so a picture from this one would stand out
  // as "f0f".
  await openPdf(inLesson, {
    name: 'first.pdf',
    pdf: writePdf(Array.from({ length: 12 }, () => filled('#ff00ff'))),
  })
  await page.locator('.teacher-index.lesson-waiting').waitFor()
  // The shapes give 960 / 540 = 1.8 and 400 / 800 = 0.5. The last page is turned on its side, so
  // 300 by 900 becomes 900 / 300 = 3.0.
  const pages = [
    filled('#ff0000'),
    filled('#00ff00', [400, 800]),
    { ...filled('#0000ff', [300, 900]), rotate: 90 as const },
  ]
  const { presentationId } = await showPdf(inLesson, { name: 'second.pdf', pdf: writePdf(pages) })

  const stored = await covers(school, inviteCode, presentationId)
  expect(await Promise.all(stored.map(url => describePicture(page, url)))).toEqual([
    '1.8 f00',
    '0.5 0f0',
    '3.0 00f',
  ])
  // Three pages fit into the creation, so an update could only come from the twelve pages of the
  // first document.
  expect(await bodies(inLesson, 'update-slides')).toEqual([])
})

it('says why a document cannot be opened, and closes it', async ({ inLesson }) => {
  const page = filled('#ff0000')
  const unusable = [
    ['文件已损坏', samplePdf().subarray(0, 100)],
    ['文件没有内容', writePdf([])],
    // Its list of pages would take all memory.
    ['文件已损坏', writePdf([page, { ...page, broken: 5_000_000 }, page])],
    ['文件设有密码', writePdf([page], { locked: true })],
  ] as const
  for (const [reason, pdf] of unusable) {
    await openPdf(inLesson, { pdf })
    await inLesson.page.getByText(reason).waitFor()
    await inLesson.page.locator('.lesson-content').waitFor({ state: 'detached' })
  }
  expect(await inLesson.requests('/api/v3/lesson/change-lesson-name')).toEqual([])
})

it('starts while the storage is down and the service has just failed, skips a page that cannot be drawn, and delivers the others later', async ({
  inLesson,
  school,
}) => {
  const { page, inviteCode } = inLesson
  await page.route('https://upload*/**', route => route.abort())
  await school.fail(`${path}/new`, { status: 500 })
  const pages = [filled('#ff0000'), { ...filled('#00ff00'), broken: 1 }, filled('#0000ff'), filled('#0000ff')]
  const { presentationId } = await showPdf(inLesson, { pdf: writePdf(pages) })
  await page.keyboard.press('ArrowRight')
  await page.getByText('第2页无法显示').waitFor()
  // The show has already moved on to page 2 although not one picture is stored.
  expect(await covers(school, inviteCode, presentationId)).toEqual(['', '', '', ''])

  await page.unrouteAll()
  await expect
    .poll(async () => (await covers(school, inviteCode, presentationId)).map(Boolean))
    .toEqual([true, false, true, true])
})

it('keeps the QR code free while it prepares, and sends the pages that the class is shown first, also from a closed document as the lesson ends', async ({
  inLesson,
  school,
}) => {
  const { page, button, inviteCode, lessonId } = inLesson
  await page.route('https://upload*/**', async route => {
    await sleep(500)
    await route.continue()
  })
  // Not awaited yet, because the waiting screen has to be looked at while the document is still
  // being prepared.
  const opened = showPdf(inLesson, { pages: 40 })
  await page.locator('.lesson-waiting .status-column .start').waitFor()
  expect(await page.locator('.loading').count()).toBe(0)
  const { presentationId } = await opened

  await school.push(lessonId, { op: 'navtoslide', to: 40 })
  let stored: string[] = []
  await expect.poll(async () => (stored = await covers(school, inviteCode, presentationId))[39]).toBeTruthy()
  // Page 30 has no picture while page 40 has one, so page 40 was moved forward and not just
  // reached in its turn.
  expect(stored[29]).toBe('')

  // Some requests are still being held back.
  await page.unrouteAll({ behavior: 'ignoreErrors' })
  await page.route('https://upload*/**', route => route.abort())
  await school.push(lessonId, { op: 'navtoslide', to: 30 })
  await page.getByText('课件上传暂时中断').waitFor()
  await openPdf(inLesson, { name: 'next.pdf' })
  await page.locator('.lesson-waiting').waitFor()
  await button('关闭', page.locator('.status-column')).click()
  const { phone } = await school.checkIn('王梓涵', inviteCode)
  await pressBar(inLesson, '结束授课')
  await button('结束授课', page.locator('dialog')).click()
  // Uploads work again only after the end of the lesson has been confirmed, so page 30 has to be
  // delivered while the lesson closes, from a document that is no longer open.
  await page.unrouteAll()
  await expect.poll(async () => (await school.lesson(lessonId)).endedAt).toBeTruthy()
  expect((await coversOn(phone, presentationId))[29]).toBeTruthy()
})
