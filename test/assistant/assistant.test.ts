/*
 * Follows the assistant's window from agreement and phone binding to a reply that lands on a slide
 * as HTML with picture files. The school server scripts the reply and its pace, while the add-in
 * reports the text boxes it received. Formula pictures are read from disk and decoded in the
 * browser, so that their drawn rows and columns can be checked. The second test starts from a
 * selected shape and covers quoting, window layout and the entry buttons.
 */
import { mkdir, readFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { expect, it } from '../support/fixtures'
import { clickToClose } from '../support/waiting'

const teacher = '林晓燕'
/**
 * Mixes formulas with text that only resembles them: the prices and the unclosed \frac stay out of
 * the pictures expected below. Of the three images in the row only the names are to remain. That
 * leaves five formulas and one image, six files in all.
 */
const reply = [
  '价格 $5。',
  '公式 $E=mc^2$，以及',
  '$$\\frac{a}{b}$$，其中 $5 以内。$\\frac{$',
  '$$\\begin{array}{|c|c|c|}\\R&x&y\\end{array}$$ $$x\\\\x$$ $\\notin$',
  '![共享](//attacker.example/share/a.png) ![本地](/etc/a.png) ![网页](https://files.lumora.example/nothing)',
  '![图](https://files.lumora.example/logo.png)',
].join('\n\n')

const ask = async (page: Page, question: string) => {
  await page.getByPlaceholder('Enter发送').fill(question)
  await page.keyboard.press('Enter')
}
/** The rows of a picture, with a "#" for each pixel that is drawn. */
async function rowsOf(file: string, page: Page): Promise<string[]> {
  // Node reads the file and hands it over as a data URL, because the decoding happens inside the
  // page.
  const picture = `data:image/png;base64,${await readFile(file, 'base64')}`
  return page.evaluate(async source => {
    const bitmap = await createImageBitmap(await (await fetch(source)).blob())
    const { width, height } = bitmap
    const context = new OffscreenCanvas(width, height).getContext('2d')!
    context.drawImage(bitmap, 0, 0)
    return Array.from({ length: height }, (_, y) => {
      const { data } = context.getImageData(0, y, width, 1)
      // Each pixel takes four bytes and the last is its opacity, so pixel 2 is judged by byte 11.
      // The threshold of 100 out of 255 leaves out faint edges.
      return Array.from({ length: width }, (_, x) => (data[x * 4 + 3]! > 100 ? '#' : ' ')).join('')
    })
  }, picture)
}

/** How many lines a picture has from top to bottom. */
function linesIn(rows: string[]): number {
  // A column belongs to a line if more than 70% of its rows are drawn: in a picture 40 rows high,
  // 29 are enough and 28 are not. Letters are too short for that.
  const isLine = (x: number) => rows.filter(row => row[x] === '#').length > rows.length * 0.7
  const columns = Array.from(rows[0]!, (_, x) => (isLine(x) ? '|' : ' ')).join('')
  // Neighbouring columns count as one line, so "| || |" gives 3 although four columns are filled.
  // Without a match the result is 0.
  return columns.match(/\|+/g)?.length ?? 0
}

/**
 * Only replies that have their toolbar count.
 */
const replies = (page: Page) => page.locator('.msg.system:has(.msg__toolbar)')

it('leads from the agreement to a reply on the slide, and finds the conversation again', async ({
  rig,
  school,
}) => {
  // The space, brackets and Chinese characters have to survive in the picture paths, since TMPDIR
  // points here and the paths are later read back from the HTML.
  const pictures = join(await rig.folder(), 'Li Ming (课件)')
  await mkdir(pictures)
  // Without a phone number the window asks for binding by QR code. Setting one further down makes
  // that code disappear while the window stays open.
  await school.control('ai/phone', { person: teacher, phone: '' })
  const client = await rig.signedIn({ env: { TMPDIR: pictures } })
  const addin = await rig.addin(client)
  await addin.until(state => state.assistant.isAllowed)
  await addin.press('assistant')

  const page = await client.window('/assistant/')
  await client.button('立即使用', page).click()
  await client.button('同意', page).click()
  await page.getByAltText('微信扫码绑定手机号').waitFor()
  await school.control('ai/phone', { person: teacher, phone: '13800000000' })
  await client.button('设计导入', page).waitFor()
  await page.getByAltText('微信扫码绑定手机号').waitFor({ state: 'detached' })
  await page.locator('textarea:focus').waitFor()

  await school.control('ai/reply', { text: reply, length: 5, delay: 5, cut: 'character' })
  await ask(page, '举个例子')
  await client.button('插入', page).click()
  const { textBoxes } = await addin.until(state => state.textBoxes.length > 0)
  const { html } = textBoxes[0]!
  expect(html).toMatch(/^<p style="[^"]*font-size: \d+px/)
  expect([...html.matchAll(/<img[^>]* alt="([^"]*)"/g)].map(([, alt]) => alt)).toEqual([
    ...[
      'E=mc^2',
      '\\frac{a}{b}',
      '\\begin{array}{|c|c|c|}\\R&amp;x&amp;y\\end{array}',
      'x\\\\x',
      '\\notin',
      '图',
    ],
  ])
  // PowerPoint opens no address that a reply names.
  expect(html.replace(/<img[^>]*>/g, '')).toContain('共享 本地 网页')
  // The paths keep the order of the reply, which the indexes below rely on: 2 is the array, 3 the
  // two-line formula and 4 the struck-through sign.
  const files = [...html.matchAll(/<img[^>]* src="([^"]*)"/g)].map(([, path]) => path!)
  expect(files.map(file => file.startsWith(pictures))).toEqual(Array(6).fill(true))
  for (const file of files) expect((await readFile(file)).length).toBeGreaterThan(100)
  // The column layout |c|c|c| asks for four vertical lines.
  expect(linesIn(await rowsOf(files[2]!, page))).toBe(4)
  // Neither do lines overlap, nor is the stroke through a sign cut off.
  for (const [index, shape] of [/^-+#+-+#+-*$/, /^-+#+-+$/].entries()) {
    const rows = await rowsOf(files[3 + index]!, page)
    // Every row becomes one character, "#" if anything is drawn in it. The two-line formula must
    // give two runs with a gap between them. The sign must give a single run with empty rows above
    // and below, which would be missing if its stroke touched the edge.
    expect(rows.map(row => (row.includes('#') ? '#' : '-')).join('')).toMatch(shape)
  }
  // The add-in's answer ends the waiting.
  await page.getByText('插入中').waitFor({ state: 'detached' })

  // Slow enough that the reply is still being written when the stop button is clicked.
  await school.control('ai/pace', { length: 2, delay: 200 })
  await ask(page, '再详细讲讲')
  await client.button('停止生成', page).click()
  await expect.poll(() => replies(page).count()).toBe(2)

  await clickToClose(client.button('关闭', page))
  await addin.until(state => !state.assistant.window)
  // The reopened window meets this error when it looks for the conversation, hence the retry
  // below.
  await school.fail('/c27/online_courseware/capability-conversation/*', { status: 500 })
  await addin.press('assistant')
  const reopened = await client.window('/assistant/')
  await client.button('重试', reopened).click()
  await reopened.getByText('再详细讲讲').waitFor()
  await expect.poll(() => replies(reopened).count()).toBe(2)
})

it('quotes what is selected on the slides, and stands beside the presentation', async ({
  signedIn: client,
  rig,
}) => {
  const addin = await rig.addin(client)
  await addin.until(state => state.assistant.isAllowed)
  const { id } = (await client.state())['user'] as { id: number }
  // Records the agreement for this user beforehand, as a list of ids: user 7 gives "[7]". The
  // assistant then opens without asking.
  await client.page.evaluate(user => localStorage.setItem('AI_PROTOCOL', `[${user}]`), id)

  const shape = { text: '回复力 F = −kx', left: 400, top: 300, right: 800, bottom: 340 }
  await addin.press('select-shape', { shape })
  const toolbar = await client.window('assistant-toolbar')
  await client.button('问AI', toolbar).click()
  const page = await client.window('#ai-assistant')
  await page.getByTitle(shape.text).waitFor()
  await client.button('取消引用', page).click()

  await page.locator('header .layout').click()
  // The presentation gets 1920 − 368 = 1552 of the width, starting at the left edge, and the
  // remaining 368 are for the assistant.
  await expect
    .poll(() => addin.received('setpptwndpos'))
    .toEqual([{ op: 'setpptwndpos', left: 0, top: 0, width: 1920 - 368, height: 1080 }])

  await client.button('关闭问AI入口', page).click()
  await addin.until(state => !state.assistant.hasButtons)
  await client.button('开启问AI入口', page).click()
  await addin.until(state => state.assistant.hasButtons)

  // The toolbar has to be open again before the user is cleared, as its closing is what shows the
  // effect of signing out.
  await addin.press('select-shape', { shape })
  const left = await client.window('assistant-toolbar')
  await client.dispatch('setUser', null)
  await expect.poll(() => left.isClosed()).toBe(true)
})
