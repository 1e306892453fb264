/*
 * Finds out which shortcuts the client holds by pressing keys on the test's screen and looking at
 * whether they reach the client's page. The tests wait for the focus first, since a key that went
 * to another window would look just like one that a shortcut has taken. They then change a setting
 * or the lesson's state and poll, because the registration follows some time after the message.
 */
import type { ClientUnderTest } from '../support/client'
import { expect, it } from '../support/fixtures'
import type { Screen } from '../support/screen'

/** Whether a key reaches the focused program, here the client's own page. A registered shortcut doesn't. */
async function isFree(client: ClientUnderTest, screen: Screen, accelerator: string): Promise<boolean> {
  const { page } = client
  // Each call starts with an empty list, and assigning onkeydown replaces the handler of the call
  // before instead of adding a second one.
  await page.evaluate(`window.keys = []; window.onkeydown = ({ key }) => void keys.push(key)`)
  await screen.press(accelerator)
  // Keys arrive in order, so once this one is there the shortcut is not merely late.
  await expect
    .poll(async () => {
      // A screenshot that the shortcut has started takes the focus.
      await client.send('close-screenshot')
      // F9 counts only if the page has the focus, so every round brings the window back before
      // pressing it again.
      await client.send('show-main-win')
      await screen.press('F9')
      return page.evaluate(`keys.includes('F9')`)
    })
    .toBe(true)
  // A printable key has a name of one character, such as 'e'. 'Control', 'Shift' and 'F9' are
  // longer, so modifiers and the marker don't count.
  return page.evaluate<boolean>(`keys.some(key => key.length === 1)`)
}

const hasFocus = ({ page }: ClientUnderTest) => page.evaluate('document.hasFocus()')

it('hears the presenter’s keys whichever program has the focus', async ({ client, screen }) => {
  await expect.poll(() => hasFocus(client)).toBe(true)
  await client.send('win-minimize')
  await expect
    .poll(async () => {
      // Pressed again in every round, as the first press may come too early. The output keeps its
      // lines, so one that was heard is enough.
      await screen.press('Ctrl+Shift+Alt+F7')
      return client.output.includes('global keyCode: longTapDown')
    })
    .toBe(true)
  await client.send('login-win-show')
  await expect.poll(() => hasFocus(client)).toBe(true)
})

it('unregisters the laser’s shortcuts when the teacher turns them off, and registers them again', async ({
  client,
  screen,
}) => {
  await expect.poll(() => hasFocus(client)).toBe(true)
  // The second `false` shows that shortcuts which were registered again can also be given up
  // again.
  for (const enableShortcuts of [false, true, false]) {
    await client.dispatch('setNormalSet', { enableShortcuts })
    for (const key of ['Ctrl+E', 'Ctrl+L', 'Ctrl+J']) {
      await expect.poll(() => isFree(client, screen, key)).toBe(!enableShortcuts)
    }
  }
})

it('registers the screenshot shortcut during a lesson only', async ({ client, screen }) => {
  await expect.poll(() => hasFocus(client)).toBe(true)
  const key = 'Ctrl+Alt+A'
  await expect.poll(() => isFree(client, screen, key)).toBe(true)
  await client.dispatch('setLesson', { lessonid: 1 })
  await client.send('index-start-course')
  await expect.poll(() => isFree(client, screen, key)).toBe(false)
  await client.dispatch('setNormalSet', { screenshotShortcuts: false })
  await expect.poll(() => isFree(client, screen, key)).toBe(true)
  await client.dispatch('setNormalSet', { screenshotShortcuts: true })
  await expect.poll(() => isFree(client, screen, key)).toBe(false)
  // The setting is on again at this point, so it is the lesson's end alone that frees the key.
  await client.send('teacher-end-lesson')
  await expect.poll(() => isFree(client, screen, key)).toBe(true)
})
