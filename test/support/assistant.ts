/*
 * Brings a teacher's client to the assistant window through an add-in message, and picks out
 * finished replies there by their toolbar.
 */
import type { Page } from 'playwright-core'
import type { ClientUnderTest } from './client'
import type { Rig } from './rig'

/** Opens the lesson-prep assistant for a teacher who has accepted its agreement. */
export async function openAssistant(rig: Rig, client: ClientUnderTest): Promise<Page> {
  const { page } = client
  // Must run before the window opens, and needs a stored `user`: without one, `JSON.parse` gives
  // null and the destructuring throws. Replaces any ids already stored.
  await page.evaluate(() => {
    const { id } = JSON.parse(localStorage.getItem('user')!) as { id: number }
    localStorage.setItem('AI_PROTOCOL', JSON.stringify([id]))
  })
  const addin = await rig.addin(client)
  await addin.send({ op: 'prepassistantwnd', prespath: 'C:\\Decks\\力学.pptx', presname: '力学.pptx' })
  const assistant = await client.window('/assistant/index.html')
  await assistant.getByRole('button', { name: '指令中心' }).waitFor()
  return assistant
}

/** The replies that are complete. */
export const replies = (assistant: Page) =>
  assistant.locator('.msg.system').filter({ has: assistant.locator('.msg__toolbar') })
