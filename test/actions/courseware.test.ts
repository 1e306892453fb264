import { writeFile } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { writePdf } from '../../scripts/pdf-writer'
import { samplePdf } from '../../scripts/sample-pdf'
import { useTile } from '../support/actions-bar'
import { blackboardOf } from '../support/blackboard'
import { chooseFile } from '../support/courseware'
import { expect, it } from '../support/fixtures'
import { showPdf } from '../support/slides'

it('explains the first time, opens a PDF, and starts its show by keys', async ({
  inLesson: client,
  rig,
  school,
}) => {
  const { page, button, lessonId } = client
  const file = join(await rig.folder(), '机械振动 Notes.PDF')
  await writeFile(file, samplePdf(3))

  await useTile(client, '课件', '本地课件')
  await button('我知道了').click()
  await chooseFile(client)
  await button('我知道了').click()
  await chooseFile(client, file)

  await page.getByText('课件准备完毕').waitFor()
  await page.getByRole('complementary').getByRole('heading', { name: '机械振动 Notes.PDF' }).waitFor()
  await expect.poll(async () => (await school.lesson(lessonId)).title).toBe('机械振动 notes')
  await expect.poll(async () => (await client.state())['hasOpenedCourseware']).toBe(true)
  await expect.poll(async () => JSON.stringify(await school.log()).match(/"qrcode":99/g)).toBeTruthy()

  await page.keyboard.press('ArrowRight')
  await page.locator('.qr-code.active').waitFor()
  await page.keyboard.press('ArrowRight')
  await page.locator('.start.active').waitFor()
  await page.keyboard.press('Enter')
  await page.locator('.teacher-index.lessoning').waitFor()
  const clicks = async () => JSON.stringify(await client.requests('/video-log/log/track/'))
  await expect.poll(clicks).toContain('"button_name":"选择新课件放映","courseware_type":"2"')
})

it('refuses other files without ending the show, and hands a presentation to its program', async ({
  rig,
}) => {
  const opened = await rig.fakeProgram('xdg-open')
  const client = await rig.inShow()
  const { page, addin } = client
  const folder = await rig.folder()
  const large = writePdf([{ content: `%${' '.repeat(3_000_000)}\n` }])
  const files = {
    'x.ppt.exe': 'MZ',
    'Lecture.PPTX': 'PK',
    'damaged.pdf': '%PDF-1.4',
    'unplugged.pdf': large,
  }
  await Promise.all(Object.entries(files).map(([name, content]) => writeFile(join(folder, name), content)))
  const slides = join(folder, 'Lecture.PPTX')
  await client.dispatch('setHasOpenedCourseware', true)
  // The stick goes after the beginning of a file has been read.
  await page.route('**/chosen/**', async route => {
    const isStart = (await route.request().headerValue('range'))?.startsWith('bytes=0-')
    await (isStart ? route.continue() : route.abort())
  })

  for (const [name, message] of [
    ['x.ppt.exe', '当前仅支持ppt、pptx或pdf格式，请重新选择文件'],
    ['gone.pdf', '无法读取该文件，请重新选择'],
    ['damaged.pdf', '文件已损坏'],
    ['unplugged.pdf', '“unplugged.pdf”已无法读取'],
  ] as const) {
    await useTile(client, '课件', '本地课件')
    await Promise.all([page.getByText(message).waitFor(), chooseFile(client, join(folder, name))])
  }
  expect(await addin.received('endshow')).toEqual([])

  await useTile(client, '课件', '本地课件')
  await chooseFile(client, slides)
  await expect.poll(opened).toEqual([slides])
  await expect.poll(() => addin.received('endshow')).toHaveLength(1)
  await expect
    .poll(() => addin.received('tryfullscreen'))
    .toContainEqual(expect.objectContaining({ path: slides }))
  await expect.poll(async () => (await client.state())['lesson']).toMatchObject({ title: 'lecture' })

  // The PDF library's worker complains that it was ended while it opened a file.
  const errors = client.pageErrors.splice(0).map(({ message }) => message)
  expect(errors.filter(message => message !== 'Worker was terminated')).toEqual([])
})

it('leaves alone what the teacher shows while a chosen file is still opening', async ({ rig }) => {
  await rig.fakeProgram('xdg-open')
  const client = await rig.inShow()
  const { page, addin } = client
  const folder = await rig.folder()
  const pdf = join(folder, '机械振动.pdf')
  const [slides, later] = [join(folder, 'Lecture.pptx'), join(folder, 'Exercises.pptx')]
  await writeFile(pdf, samplePdf(2))
  await writeFile(slides, 'PK')
  await writeFile(later, 'PK')
  await client.dispatch('setHasOpenedCourseware', true)

  async function openLate(meanwhile: () => Promise<unknown>): Promise<void> {
    let read = () => {}
    const slowDrive = new Promise<void>(resolve => (read = resolve))
    await page.unrouteAll()
    await page.route('**/chosen/**', route => slowDrive.then(() => route.continue()))
    await useTile(client, '课件', '本地课件')
    await chooseFile(client, pdf)
    await page.getByText('正在加载，请稍候').waitFor()
    await meanwhile()
    read()
    // The next file can be chosen after five seconds.
    await page.waitForTimeout(5000)
  }
  await openLate(() => useTile(client, '课堂互动', '板书'))
  await blackboardOf(client).press('关闭')
  await openLate(() => addin.startShow(2))
  expect(await addin.received('endshow')).toEqual([])

  const paths = async () => (await addin.received('tryfullscreen')).map(({ path }) => path)
  const opened = (path: string) => addin.send({ op: 'presentationopened', path, name: basename(path) })
  await useTile(client, '课件', '本地课件')
  await chooseFile(client, slides)
  await addin.until(({ presentations }) => presentations!.every(({ show }) => !show))
  await page.waitForTimeout(5000)
  await useTile(client, '课件', '本地课件')
  await chooseFile(client, later)
  await expect.poll(paths).toContain(later)

  // Only the file that was chosen last is shown, once it is open.
  const before = await paths()
  await opened(slides)
  await opened(later)
  await expect.poll(paths).toEqual([...before, later])
  await showPdf(client)
  const asked = await paths()
  await opened(later)
  await page.waitForTimeout(1000)
  expect(await paths()).toEqual(asked)
})
