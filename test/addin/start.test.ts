/*
 * Tests how a lesson is started, resumed and ended from PowerPoint, together with the signing in
 * and out this involves. A client comes from a fixture or from `rig`, an add-in is attached to it,
 * and its buttons are pressed. The outcome is then read from the client's route, the add-in's
 * state and the lesson records or log of the test school. Starting from a closed client and from a
 * signed-out one share `openClassAndShow`, as both must end in the same sequence of messages.
 */
import type { AddinUnderTest } from '../support/addin'
import type { ClientUnderTest } from '../support/client'
import { clickThere } from '../support/actions-bar'
import { expect, it } from '../support/fixtures'
import { seededLesson } from '../support/lesson'
import { untilFocused } from '../support/real-focus'
import { isRequest } from '../support/school'
import { confirmServer, openHome } from '../support/sign-in'

/** From the class-opening page through the waiting room to the running show. */
async function openClassAndShow(client: ClientUnderTest, addin: AddinUnderTest): Promise<void> {
  const { page } = client
  await expect.poll(client.route).toBe('#/class-opening?from=addin')
  // The title is the value of an input, which a search for page text would not find.
  await expect
    .poll(() => page.locator('input').evaluateAll(all => all.map(one => (one as HTMLInputElement).value)))
    .toContain('简谐运动')
  await addin.openClass('离散数学')
  // Messages outside the list are ignored, and the set keeps just the first of each kind. For
  // example, newlesson, updatelesson, updatelesson, tryfullscreen counts as three in the right
  // order. A missing kind fails the comparison too.
  const ops = (await addin.received()).map(({ op }) => op)
  const order = ['newlesson', 'updatelesson', 'tryfullscreen', 'showpresasync', 'tryshowpresentation']
  expect([...new Set(ops.filter(op => order.includes(op)))]).toEqual(order)
}

it('starts a closed client, opens a class and shows the slides', async ({
  signedIn: client,
  rig,
  school,
}) => {
  // Quitting before the user is known could leave the next start without a signed-in teacher.
  await expect.poll(async () => (await client.state())['user']).toBeTruthy()
  await client.quit()
  const addin = await rig.addin(client)
  await addin.press('start-lesson')
  // The press has started a new client process, and the test has to connect to that one before it
  // can go on.
  await client.reattach()
  await openClassAndShow(client, addin)

  const reports = async () => JSON.stringify(await school.log())
  await expect.poll(reports).toContain('"readyat"')
  await expect.poll(reports).toContain('开启放映')

  await addin.press('end-lesson')
  await addin.until(state => !state.lessonId && !state.show)
  await expect.poll(client.route).toBe('#/index')
})

it('gives the keys to the waiting room, and to the show once the lesson has begun', async ({
  rig,
  screen,
}) => {
  const client = await rig.signedIn()
  const { page, button } = client
  const addin = await rig.addin(client)
  await addin.press('start-lesson')
  await page.getByRole('combobox', { name: '课程' }).click()
  await page.getByRole('option', { name: '离散数学' }).click()
  await clickThere(button('开启授课'), screen)
  await addin.until(state => state.show?.stage === 'ready')
  // The key goes to whichever window has the focus, so Enter must wait for the waiting room to
  // have it. Later the page must have lost it before Right is pressed.
  await untilFocused(page)
  await screen.press('Enter')
  await addin.until(state => state.show?.stage === 'running' && state.slide === 1)
  await page.waitForFunction(() => !document.hasFocus())
  await screen.press('Right')
  await addin.until(state => state.slide === 2)
})

it('"end lesson" on the home page ends the lesson that was taught last, not another one of the same teacher', async ({
  rig,
  school,
}) => {
  // The teacher has a second lesson, WL7A2, which has to stay open through all three presses.
  const client = await rig.inLesson({ inviteCode: 'WL3C4' })
  const addin = await rig.addin(client)
  await addin.until(state => state.lessonId)
  await client.open('/index')
  await client.page.getByRole('listitem').first().waitFor()
  // The second press comes before the first has ended anything.
  await Promise.all([addin.press('end-lesson'), addin.press('end-lesson')])
  await expect.poll(async () => (await school.lesson('WL3C4')).endedAt).not.toBeNull()
  await client.page.getByRole('listitem').filter({ hasText: '夜校班' }).first().waitFor({ state: 'detached' })
  // And a third when that lesson is over.
  await addin.press('end-lesson')
  // With the last taught lesson over, the press must report a failure rather than fall back on the
  // other lesson.
  await client.page.getByText('结课失败，请重试').waitFor()
  expect((await school.lesson('WL7A2')).endedAt).toBeNull()
})

it('signs the teacher in first, and goes on by itself', async ({ client, rig, school }) => {
  await confirmServer(client)
  const addin = await rig.addin(client)
  await addin.until(state => state.linked)
  await addin.press('start-lesson')
  // Exactly one login request, carrying a numeric window handle, must reach the add-in. After the
  // confirmation nothing is pressed again, so the class-opening page has to follow from the first
  // press.
  await expect.poll(() => addin.received('login')).toEqual([{ op: 'login', hwnd: expect.any(Number) }])
  await school.control('confirm', { person: '林晓燕' })
  await openClassAndShow(client, addin)
})

it('ends the lesson and signs out on the old server before it changes to another', async ({
  inShow,
  school,
}) => {
  const { addin, page, button, route, lessonId } = inShow
  await addin.press('switch-server', { configindex: 5 })
  await page.getByText('授课会随之结束。').waitFor()
  await button('取消').click()
  // Cancelling must leave the add-in on its server, with no message about a change.
  expect(await addin.received('switchconfigindex')).toEqual([])

  await addin.press('switch-server', { configindex: 5 })
  await button('确认').click()
  await addin.until(state => state.configindex === 5 && !state.userName && !state.show)
  await expect.poll(route).toBe('#/login?from=addin&si=5')
  expect((await school.lesson(lessonId)).endedAt).not.toBeNull()
  // The log also holds entries that are not requests, so these are filtered out before `path` is
  // read. The comparison allows exactly one logout, and it must have gone to the old host.
  const logouts = (await school.log()).filter(isRequest).filter(({ path }) => path.includes('logout'))
  expect(logouts).toMatchObject([{ host: 'www.lumora.example' }])
})

it('resumes the running lesson also while another one is being opened', async ({ rig }) => {
  const client = await rig.signedIn({ as: seededLesson.teacher })
  const addin = await rig.addin(client)
  await addin.press('start-lesson')
  // The open course field shows that another class is being prepared at the moment the resume is
  // pressed.
  await client.page.getByRole('combobox', { name: '课程' }).waitFor()
  await addin.press('resume-lesson')
  await addin.until(({ lessonId, show }) => lessonId && show?.stage === 'ready')
})

it('stays in a lesson that still loads when PowerPoint, which does not know it yet, asks for a new one', async ({
  rig,
  school,
}) => {
  const client = await rig.signedIn({ as: seededLesson.teacher })
  const addin = await rig.addin(client)
  await addin.until(state => state.linked)
  // Set before the lesson is entered. The three seconds keep it loading while the add-in asks for
  // a new one.
  await school.fail('/api/v3/lesson/basic-info', { delayMs: 3000 })
  await client.button('进入课堂').first().click()
  await expect.poll(client.route).toContain('#/teacher')
  await addin.press('start-lesson')
  await addin.until(state => state.lessonId)
  expect(client.route()).toContain('#/teacher')
})

it('asks on a shared computer whose lesson the show is for', async ({ inLesson: client, rig, school }) => {
  const addin = await rig.addin(client)
  await addin.until(state => state.lessonId)
  await client.dispatch('setNormalSet', { shareddesktop: true })
  // The add-in's message takes another way and could overtake the setting.
  await expect.poll(async () => (await client.state())['normalSet']).toMatchObject({ shareddesktop: true })
  const dialog = client.page.locator('.shareddesktop')

  await addin.press('start-show')
  await client.button('关闭', dialog).click()
  await addin.until(state => !state.show)
  // Closing the dialog ends the show without the presentation having been passed to the add-in's
  // lesson.
  expect(await addin.received('showpresasync')).toEqual([])

  await addin.press('start-show')
  await dialog.locator('.button-blue').click()
  await addin.until(state => state.show?.stage === 'ready')

  // A colleague's show goes on, and the client leaves the lesson alone.
  await addin.press('start-show')
  await client.button('不使用Lumora', dialog).click()
  // Once no add-in is connected to the lesson, the show stays at `begun`, and the lesson itself
  // must not have ended.
  await expect.poll(() => school.connected(client.lessonId, 'addin')).toEqual([])
  expect([client.route(), (await addin.state()).show?.stage]).toEqual(['#/index', 'begun'])
  expect((await school.lesson(client.lessonId)).endedAt).toBeNull()

  await addin.press('resume-lesson')
  await dialog.locator('.buttton-normal').click()
  await expect.poll(() => addin.received('login')).toHaveLength(1)
  await expect.poll(client.route).toBe('#/login?from=addin')
  expect((await addin.state()).userName).toBeUndefined()
  // Changing the teacher signs the old one out but keeps the lesson open.
  expect((await school.lesson(client.lessonId)).endedAt).toBeNull()
})

it('signs the last teacher of a shared computer out when PowerPoint closes, the hidden client is opened again, or the computer wakes', async ({
  signedIn: client,
  rig,
}) => {
  const addin = await rig.addin(client)
  await expect.poll(async () => (await client.state())['user']).toBeTruthy()
  await client.dispatch('setNormalSet', { shareddesktop: true })
  await expect.poll(client.state).toMatchObject({ normalSet: { shareddesktop: true } })
  // Minimised, she has only closed one file before she opens the next.
  await client.send('win-minimize')
  await addin.stop()
  const second = await rig.addin(client)
  await second.until(state => state.userName)
  // Replaced below by the resolver of a promise that holds back the teacher script. The page thus
  // stays unloaded until the new add-in has had its first answer.
  let goOn = () => {}
  const isAnswered = new Promise<void>(resolve => (goOn = resolve))
  await client.page.route('**/teacher-*.js', route => isAnswered.then(() => route.continue()))
  await client.send('win-close', {})
  await second.stop()
  await expect.poll(client.route).toContain('#/login')

  // The next PowerPoint is there before the page has loaded again. The main process answers it first.
  const next = await rig.addin(client)
  await expect.poll(() => next.received('helloexe')).not.toEqual([])
  goOn()
  // Linked without a user name is the state that proves the sign-out. A link alone would also be
  // there for a teacher who is still signed in.
  await next.until(state => state.linked && !state.userName)
  await openHome(client)
  await next.until(state => state.userName)
  // The wait for the load is set up together with the second start, so a quick reload is not
  // missed.
  await Promise.all([client.page.waitForEvent('load'), client.startAgain()])
  await expect.poll(client.route).toContain('#/login')

  // Whoever wakes the computer may be somebody else too.
  await openHome(client)
  await next.until(state => state.userName)
  // The signal takes the place of waking the computer, which a test cannot do for real.
  client.launched.process.kill('SIGUSR2')
  await expect.poll(client.route).toContain('#/login')
})

it('opens the settings, whose changes reach the add-in', async ({ signedIn: client, rig }) => {
  const addin = await rig.addin(client)
  await addin.until(state => state.linked)
  await expect.poll(async () => (await client.state())['user']).toBeTruthy()
  // Asked for before the language changes. The newest answer is the one checked, as later ones may
  // follow the change of settings.
  await addin.send({ op: 'prepassistantpermission' })
  await addin.press('settings')
  const settings = await client.window('#/regular-set')
  await settings.getByRole('combobox').click()
  await settings.getByRole('option', { name: 'English' }).click()
  await addin.until(state => state.settings.lang === 'en-US')
  await expect
    .poll(async () => (await addin.received('prepassistantpermission')).at(-1))
    .toMatchObject({ showbtns: true })
})
