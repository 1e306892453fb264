/*
 * Runs the AI assistant's window against a service whose replies the tests dictate, in text, pace
 * and ending. One test asks with a filled-in template and a pasted picture, and records the reply
 * as it grows on the page. The other sends a reply full of active markup, then goes through
 * feedback, a reply that breaks off and one that is stopped. What the assistant sent is read from
 * the service's log.
 */
import { PNG } from 'pngjs'
import type { Page } from 'playwright-core'
import type { SendMessageRequest } from '@/shared/endpoints/ai-agents'
import { openAssistant, replies } from '../support/assistant'
import { isRequest, type School } from '../support/school'
import { expect, it } from '../support/fixtures'

const placeholder = 'Enter发送，Alt+Enter换行'

async function ask(assistant: Page, question: string): Promise<void> {
  // Counted before sending, because nth starts at 0: with two replies on the page, nth(2) is the
  // one still to come.
  const count = await replies(assistant).count()
  await assistant.getByPlaceholder(placeholder).fill(question)
  await assistant.keyboard.press('Enter')
  await replies(assistant).nth(count).waitFor()
}

const asked = async (school: School) =>
  (await school.log())
    .filter(isRequest)
    .filter(({ path }) => path.endsWith('/send-message-stream'))
    .map(({ body }) => (body as SendMessageRequest).messageInfo)

/** Uncompressible, so that it is uploaded in parts. */
function noisyPicture(): string {
  const picture = new PNG({ width: 800, height: 600 })
  // Four bytes make a pixel, and the fourth is its opacity, kept at 255. The other three are
  // random, which leaves about 1.4 MB that PNG cannot shrink.
  for (let index = 0; index < picture.data.length; index++) {
    picture.data[index] = index % 4 === 3 ? 255 : Math.random() * 256
  }
  return PNG.sync.write(picture).toString('base64')
}

it('asks with a template and a pasted picture, and types the replies', async ({ rig, signedIn, school }) => {
  const assistant = await openAssistant(rig, signedIn)
  await school.control('ai/pace', { delay: 0 })
  // The emoji takes two UTF-16 units and four UTF-8 bytes, so a reply cut inside it would show
  // half a character. The asterisks come in pairs, and a cut between them leaves the bold text
  // open for a while.
  const text = '力😀等于**质量**乘加速度。'.repeat(12)
  await school.control('ai/reply', { text, length: 7, delay: 60, cut: 'character' })

  await assistant.getByRole('button', { name: '指令中心' }).click()
  await assistant.getByRole('dialog').getByRole('button', { name: '写教案' }).dblclick()
  await assistant.locator('.editable:focus').waitFor()
  for (const [index, word] of ['大学物理', '动量 < 冲量'].entries()) {
    const field = assistant.locator('.highlight-input-edit-tag .inner').nth(index)
    // Selects the field's content so that typing replaces it. The second word holds a "<", which
    // must reach the service as plain text.
    await field.evaluate(field => getSelection()!.selectAllChildren(field))
    await assistant.keyboard.type(word)
  }
  // A new line, for which Shift is often released first.
  const { keyboard } = assistant
  for (const key of ['Shift', 'Enter']) await keyboard.down(key)
  // Enter comes up when Shift is no longer held. A check made at that moment would take it for a
  // plain Enter and send the message.
  for (const key of ['Shift', 'Enter']) await keyboard.up(key)
  await keyboard.press('Backspace')
  await assistant.locator('.editable:focus').waitFor()

  await assistant.evaluate(() => {
    // Notes the streamed text at each change of the page. The array is also put on window, so that
    // a later evaluate can read what has gathered since.
    const shown: string[] = []
    Object.assign(window, { shown })
    const look = () => shown.push(document.querySelector('.streaming .markdown-body')?.textContent ?? '')
    new MutationObserver(look).observe(document.body, { childList: true, subtree: true, characterData: true })
  })
  await assistant.keyboard.press('Enter')
  await replies(assistant).waitFor()
  const reply = await replies(assistant).locator('.markdown-body').textContent()
  expect(reply!.trim()).toBe(text.replaceAll('*', ''))
  const shown = await assistant.evaluate(() => (window as unknown as { shown: string[] }).shown)
  // Asterisks shown before their partners arrive vanish once the text turns bold, which would make
  // it shorter. Without them the length may only grow, and more than ten lengths show that the
  // reply was typed bit by bit.
  const lengths = shown.filter(Boolean).map(one => one.replaceAll('*', '').length)
  expect(new Set(lengths).size).toBeGreaterThan(10)
  expect(lengths).toEqual(lengths.toSorted((one, other) => one - other))
  // With the u flag, \p{Cs} matches a surrogate without its partner, and U+FFFD is what a decoder
  // puts for broken bytes.
  expect(shown.join('')).not.toMatch(/\uFFFD|\p{Cs}/u)

  await assistant.getByPlaceholder(placeholder).focus()
  // Builds the paste inside the page, with the picture passed in as an argument. The event goes to
  // the active element, so the input must have the focus first.
  await assistant.evaluate(async data => {
    const picture = await (await fetch(`data:image/png;base64,${data}`)).blob()
    const clipboardData = new DataTransfer()
    clipboardData.items.add(new File([picture], 'image.png', { type: 'image/png' }))
    const paste = new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true })
    document.activeElement!.dispatchEvent(paste)
  }, noisyPicture())
  // The picture must have its address on the file service before the question is sent, since the
  // message refers to it by that address.
  await assistant.locator('.upload-state img[src^="https://files."]').waitFor()
  await ask(assistant, '图里有什么？')
  const [template, picture] = await asked(school)
  expect(template!.content).toMatch(/^请为大学物理的“动量 < 冲量”写一份教案，\n/)
  expect(template!.template_id).toBeGreaterThan(0)
  expect(picture!.content).toMatch(
    /^!\[用户上传图片\]\(https:\/\/files\.\S+image\.png "\|800x600\|"\)\n\n图里有什么？$/,
  )
  const parts = (await school.log()).filter(isRequest).filter(({ query }) => query['partNumber'])
  expect(parts.length).toBeGreaterThan(2)
  expect(signedIn.output.join('\n')).not.toMatch(/STS\./)
})

it('runs nothing of a hostile reply, and takes feedback on a bad one', async ({ rig, school }) => {
  // Set up before the client starts, as this is the program that opens links on a Linux desktop;
  // opened lists what it was given.
  const opened = await rig.fakeProgram('xdg-open')
  const client = await rig.signedIn({ language: 'en' })
  const assistant = await openAssistant(rig, client)
  const text = [
    '<img src="x" onerror="hacked=1"><script>hacked=2</script><svg onload="hacked=3"></svg>',
    '<a href="javascript:hacked=4">first</a> [second](https://www.lumora.example/help)',
  ].join('\n\n')
  await school.control('ai/reply', { text, delay: 0 })
  await ask(assistant, '链接')
  await assistant.getByText('first').click()
  await assistant.getByText('second').dblclick()
  // The second link is double-clicked and must still be opened just once, and the first not at
  // all.
  await expect.poll(opened).toEqual(['https://www.lumora.example/help'])
  // Each snippet assigns to hacked, which would create a property on window, so one check covers
  // the image, the script, the drawing and the link.
  expect(await assistant.evaluate(() => 'hacked' in window)).toBe(false)
  expect(assistant.url()).toContain('/assistant/index.html')

  const sheet = assistant.getByRole('dialog', { name: 'Feedback' })
  await client.button('Error Reply', assistant).click()
  await sheet.getByRole('button', { name: '内容不准确' }).click()
  // Only the first submission fails. The sheet has to keep the chosen reason, since it is
  // submitted again without choosing anew.
  await school.fail('/c27/online_courseware/lmr/ai_qa/*', { status: 500 })
  await sheet.getByRole('button', { name: 'Submit' }).click()
  await assistant.getByText('Service error').waitFor()
  await sheet.getByRole('button', { name: 'Submit' }).click()
  await sheet.waitFor({ state: 'hidden' })
  await client.button('Error Reply', assistant).click()
  await client.button('Error Reply', assistant).click()
  await sheet.getByRole('button', { name: '内容不准确', pressed: true }).waitFor()
  await assistant.keyboard.press('Escape')

  // A reply that breaks off leaves the chat usable, and a stop closes the connection.
  await school.control('ai/reply', { text: '说到一半', delay: 0, usage: false })
  await ask(assistant, '再说')
  await school.control('ai/reply', { text: '很长'.repeat(500), delay: 200 })
  await assistant.getByPlaceholder(placeholder).fill('慢慢说')
  await assistant.keyboard.press('Enter')
  await assistant.getByText('很长').first().waitFor()
  await client.button('Stop Generation', assistant).click()
  // The third reply, after those to the two questions asked before.
  await replies(assistant).nth(2).waitFor()
  // The full reply would have 1000 characters, two times 500, so fewer than 900 show that the stop
  // took effect.
  expect((await replies(assistant).last().textContent())!.length).toBeLessThan(900)
})
