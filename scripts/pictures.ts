/** npm run pictures -- [NAME…]: takes the README's pictures from the real client, on a virtual display. */
import { execFile } from 'node:child_process'
import { mkdir } from 'node:fs/promises'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { useTile } from '../test/support/actions-bar'
import { slideNumbers } from '../test/support/addin'
import { openAssistant, replies } from '../test/support/assistant'
import { withRig, type Rig } from '../test/support/rig'

/**
 * Each scene brings a rig to one moment worth showing and ends by capturing it as a WebP file. A
 * scene asks for the screen before it opens a client, because the capture at the end reads the
 * screen from the rig. In between it waits for visible signs that the content is there. The scenes
 * run one after another, each in a withRig call of its own.
 */
const folder = 'docs/pictures'
const language = 'en'

/** Takes the whole display, at two thirds of its size. */
async function take(rig: Rig, name: string): Promise<void> {
  const file = join(await rig.folder(), 'screen.png')
  await rig.currentScreen!.screenshot(file)
  // Only the width is given. With -1 ffmpeg derives the height, so 1920x1080 becomes 1280x720.
  const output = ['-vf', 'scale=1280:-1:flags=lanczos', '-quality', '85', join(folder, `${name}.webp`)]
  await promisify(execFile)('ffmpeg', ['-v', 'error', '-y', '-i', file, ...output])
}

async function danmu(rig: Rig): Promise<void> {
  const screen = await rig.screen()
  const client = await rig.inShow({ language })
  const { page, lessonId } = client
  await rig.school.control('class', { students: 80, lessonId, danmuPause: 60_000 })
  await useTile(client, 'Interaction', 'Danmu', screen)
  await page.getByRole('switch').first().click()
  await client.window('#/danmulive?show=1')
  await page.waitForTimeout(12_000) // until they have spread over the slide
  await take(rig, 'danmu')
}

async function result(rig: Rig): Promise<void> {
  await rig.screen()
  const { page, button, lessonId, addin } = await rig.inShow({ language })
  await rig.school.control('class', { students: 80, lessonId, behaviours: ['answering'] })
  await addin.goTo(slideNumbers.multipleChoice)
  await button('Send').click()
  await button('No Limit').click()
  await button('Send', page.locator('.problem-select-time')).click()
  await button('Answer Details').click()
  // Waits for the whole class, or the picture would show a count that is still rising.
  await page.getByText('Submitted:80/80').waitFor()
  await button('Enlarge').click()
  await take(rig, 'result')
}

async function rollCall(rig: Rig): Promise<void> {
  await rig.screen()
  const { page, lessonId } = await rig.inLesson({ language })
  await rig.school.control('class', { students: 80, lessonId, behaviours: [] })
  await rig.school.push(lessonId, { op: 'callwakeup' })
  // The item is looked up even while hidden, since the hover over its picker has to come before
  // the click.
  const sphere = page.getByRole('menuitemradio', { name: 'Spinning planet', includeHidden: true })
  await page.locator('.picker', { has: sphere }).hover()
  await sphere.click()
  // Takes the pointer off the picker, so that the hover does not last into the picture.
  await page.mouse.move(0, 0)
  // nth counts from 0, so this is the last of the 80 students.
  await page.locator('.member-item').nth(79).waitFor()
  await page.waitForTimeout(1000) // the planet is turning
  await take(rig, 'roll-call')
}

async function assistant(rig: Rig): Promise<void> {
  await rig.screen()
  const client = await rig.signedIn({ language })
  const window = await openAssistant(rig, client)
  await window.getByRole('textbox').fill('Why does a pendulum swing?')
  await window.keyboard.press('Enter')
  await replies(window).first().waitFor()
  await take(rig, 'assistant')
}

await mkdir(folder, { recursive: true })
const wanted = process.argv.slice(2)
// Arguments have to match these keys: rollCall selects the scene whose file is roll-call.webp. The
// order here decides, not that of the arguments.
for (const [name, scene] of Object.entries({ danmu, result, rollCall, assistant }))
  if (wanted.length === 0 || wanted.includes(name)) await withRig(scene)
