import { afterAll, beforeAll, expect, it } from 'vitest'
import { startClient, type ClientUnderTest } from '../support/client'
import { startDisplay, type TestDisplay } from '../support/display'
import { sitDownAt, type Person } from '../support/person'

const patient = { timeout: 15_000, interval: 100 }

let display: TestDisplay
let person: Person
let client: ClientUnderTest

beforeAll(async () => {
  display = await startDisplay()
  client = await startClient({ env: display.env })
  person = await sitDownAt(display.env)
  await client.page.evaluate(`
    window.keys = []
    addEventListener('keydown', ({ key, repeat }) => key.length === 1 && !repeat && keys.push(key))`)
})
afterAll(async () => {
  person?.leave()
  await client?.stop()
  display.stop()
})

const tell = (message: string) => client.page.evaluate(`bridge.send(${message})`)
const change = (type: string, payload: unknown) =>
  tell(`'store-dispatch', ${JSON.stringify({ type, payload })}`)

/** Whether a key reaches the program that has the focus, here the client's own page. Held keys don't. */
async function isFree(accelerator: string): Promise<boolean> {
  await client.page.evaluate('keys.length = 0')
  await person.press(accelerator)
  return ((await client.page.evaluate('keys')) as string[]).length > 0
}

it('hears the presenter’s keys whichever program has the focus', async () => {
  await tell(`'win-minimize'`)
  await expect
    .poll(async () => {
      await person.press('Ctrl+Shift+Alt+F7')
      return client.output.includes('global keyCode: longTapDown')
    }, patient)
    .toBe(true)
  await tell(`'login-win-show'`)
  await expect.poll(() => client.page.evaluate('document.hasFocus()'), patient).toBe(true)
})

it('gives the laser’s keys to other programs as soon as the teacher does not want them, and takes them back', async () => {
  for (const enableShortcuts of [false, true, false]) {
    await change('setNormalSet', { enableShortcuts })
    await tell(`'toggle-laser-shortcut'`)
    for (const key of ['Ctrl+E', 'Ctrl+L', 'Ctrl+J']) {
      await expect.poll(() => isFree(key), patient).toBe(!enableShortcuts)
    }
  }
})

it('holds the screenshot key during a lesson only', async () => {
  const key = 'Ctrl+Alt+A'
  expect(await isFree(key)).toBe(true)
  await tell(`'toggle-screenshot-shortcut'`)
  expect(await isFree(key)).toBe(true)
  await change('setLesson', { lessonid: 1 })
  await tell(`'index-start-course'`)
  await expect.poll(() => isFree(key), patient).toBe(false)
  await change('setNormalSet', { screenshotShortcuts: false })
  await tell(`'toggle-screenshot-shortcut'`)
  await expect.poll(() => isFree(key), patient).toBe(true)
  await change('setNormalSet', { screenshotShortcuts: true })
  await tell(`'toggle-screenshot-shortcut'`)
  await expect.poll(() => isFree(key), patient).toBe(false)
  await tell(`'teacher-end-lesson'`)
  await expect.poll(() => isFree(key), patient).toBe(true)
})
