/*
 * Checks what the client needs from the browser engine beneath it: cookies that outlast a sudden
 * end, pages kept to their own files and rights, and window areas that can be dragged without
 * covering a control. A power cut is played by killing the client, which leaves it no chance to
 * save on the way out, so the tests first wait for what must be on disk. The checks for drag
 * regions rest on `deadControls`, and the last test shows that it does report a covered control.
 */
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { deadControls } from '../support/drag-regions'
import { expect, it } from '../support/fixtures'
import { confirmServer, openHome } from '../support/sign-in'

it('after a power cut the teacher is still signed in, except on a shared computer', async ({
  client,
  school,
}) => {
  // The home page never gets the user, so only the sign-in itself can have saved the cookie.
  await client.page.route('**/user/basic-info*', () => {})
  await confirmServer(client)
  await school.control('confirm', { person: '林晓燕' })
  await expect.poll(client.route).toBe('#/index')
  await expect.poll(async () => (await client.state())['sid']).toBeTruthy()
  // The state has the session already, but the cookie may still be on its way to the disk, and a
  // killed client writes nothing more.
  await sleep(1000)
  await client.kill()
  await client.start()
  await client.button('林晓燕').waitFor()

  await client.dispatch('setNormalSet', { shareddesktop: true })
  const saved = () => readFile(join(client.profile, 'client/store.json'), 'utf8')
  // The setting must be in the file before the kill, or the next start would not know that the
  // computer is shared.
  await expect.poll(saved).toMatch(/"shareddesktop":\s*true/)
  await client.kill()
  await client.start()
  await client.page.locator('.login-page').waitFor()
  const cookies = await client.page.context().cookies()
  expect(cookies.filter(({ name }) => name === 'sid' || name === 'sessionid')).toEqual([])
  expect(await client.state()).toMatchObject({ sid: '', auth: '' })
})

it('pages read only their own folder, get only the rights they need, and need no CORS from the service', async ({
  signedIn: client,
}) => {
  const { page } = client
  // The encoded slashes keep the browser from resolving the dots itself, so this path reaches the
  // client as it stands.
  const statuses = ['index.html', '/package.json', '/out/main/main.js', '..%2f..%2fmain/main.js'].map(path =>
    page.evaluate(`fetch('${path}').then(reply => reply.status)`),
  )
  // The 200 shows that fetching works at all, so the 404s are refusals and no general failure.
  expect(await Promise.all(statuses)).toEqual([200, 404, 404, 404])

  const states = ['microphone', 'geolocation'].map(name =>
    page.evaluate(`navigator.permissions.query({ name: '${name}' }).then(({ state }) => state)`),
  )
  expect(await Promise.all(states)).toEqual(['granted', 'denied'])

  // The stand-in sends CORS headers only in answer to an Origin.
  const [call] = await client.requests('/api/v3/user/basic-info')
  expect(call?.headers).not.toHaveProperty('origin')
})

it.for(['win32', 'darwin'])('on %s no drag region covers a control', async (platform, { rig }) => {
  const client = await rig.client({ env: { LUMORA_PLATFORM: platform } })
  expect(await deadControls(client.page)).toEqual([])
  await confirmServer(client)
  expect(await deadControls(client.page)).toEqual([])
  await openHome(client)
  expect(await deadControls(client.page)).toEqual([])

  // This notice has a region of its own, later in the document than the dialogs.
  await rig.school.control('offer-update', { version: 'major' })
  await client.send('start-check-update')
  await client.page.getByText('新版本 Lumora 已发布').waitFor()
  for (const name of ['开启授课', '预约开课']) {
    await client.button(name).first().click()
    await client.button('添加课程').waitFor()
    expect(await deadControls(client.page)).toEqual([])
    await client.page.keyboard.press('Escape')
    // Both dialogs have this button. The first must be gone before the second is awaited, or its
    // button would be mistaken for the new one.
    await client.button('添加课程').waitFor({ state: 'detached' })
  }
})

it('a drag region later in the document takes the clicks of a control that lies on top of it', async ({
  rig,
}) => {
  const { page } = await rig.client({ env: { LUMORA_PLATFORM: 'darwin' } })
  // Moving the bar to the front of its parent leaves other drag regions behind it in the document.
  // The listener runs in the capture phase and stops the event, so a click that did arrive would
  // be counted without minimizing the window.
  await page.evaluate(`{
    const bar = document.querySelector('.custom-bar-mac')
    bar.parentNode.prepend(bar)
    window.clicks = 0
    bar.addEventListener('click', event => (clicks++, event.stopPropagation()), true)
  }`)
  expect(await deadControls(page)).not.toEqual([])
  // The click is reported as done although no element has received it, so the counter has to tell.
  await page.locator('.custom-bar-mac .minimize').click()
  expect(await page.evaluate('clicks')).toBe(0)
})
