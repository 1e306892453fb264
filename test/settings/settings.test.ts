/*
 * Works the settings and help windows through their visible controls and checks where a change
 * arrives: in the window itself, in the home page, in the saved values of the service and, for
 * media, in the running captures. Each test has the client open a setting and finds the new window
 * by the number in its query. Most expectations are polled, because a change travels between
 * windows and the service without anything to await.
 */
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import type { ClientUnderTest } from '../support/client'
import { RollcallModel } from '@/shared/constants'
import { expect, it } from '../support/fixtures'
import { cameraArgs, colourOf, watchCaptures } from '../support/media'
import { dispatchInPage, pageStore, stateInPage } from '../support/page-store'
import type { Rig } from '../support/rig'
import { clickToClose } from '../support/waiting'

/**
 * Shared by the tests and not reset between them, so each opening in this file gets a number of
 * its own.
 */
let opened = 0
/** Each call opens a new window; the number tells it from the one that is closing. */
async function openSetting(client: ClientUnderTest, router: string, query = {}): Promise<Page> {
  const options = { router, query: { ...query, opened: ++opened } }
  await client.send('index-open-setting', options)
  const page = await client.window(`opened=${opened}`)
  await page.locator('.setting-window').waitFor()
  return page
}

const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true })
const check = (page: Page, name: string) => page.getByRole('checkbox', { name, exact: true })
const shortcuts = (page: Page) => page.getByRole('group', { name: 'Shortcuts' }).getByRole('checkbox')

/** The teacher's settings as the service has them. */
const saved = (client: ClientUnderTest, entry: 'user_config' | 'language_config') =>
  client.page.evaluate<object>(`request.get(API.index.${entry}).then(reply => reply.data)`)

/** Signed in, in English. Other windows learn of the user a second after the home page has. */
async function englishClient(rig: Rig): Promise<ClientUnderTest> {
  const client = await rig.signedIn({ language: 'en' })
  await expect.poll(client.state).toMatchObject({ user: { name: '林晓燕' } })
  return client
}

it('lets anybody choose the language, and only a signed-in teacher change the rest', async ({ client }) => {
  // The client finds out the system's language after two seconds.
  await expect.poll(() => client.state()).toMatchObject({ normalSet: { lang: 'zh_CN' } })
  const settings = await openSetting(client, 'regular-set')
  // While nobody is signed in, this button brings up a question and not its section. After the
  // answer 否 the general section must still be the current one.
  await button(settings, '授课').click()
  await button(settings, '否').click()
  expect(await button(settings, '通用').getAttribute('aria-current')).toBe('true')

  await settings.getByRole('combobox').click()
  await settings.getByRole('option', { name: 'English' }).click()
  await button(settings, 'General').waitFor()
  // The choice was made in the settings window but is read in the home page, so this also proves
  // that it passes from one window to the other.
  await expect.poll(() => client.page.evaluate(`i18n.locale.value`)).toBe('en')
})

it('keeps every change: here, on the service, and for the next start', async ({ rig }) => {
  const client = await englishClient(rig)
  let settings = await openSetting(client, 'regular-set')
  // Chosen before the sign-in, the language reaches the service now.
  await expect.poll(() => saved(client, 'language_config')).toEqual({ language: 'en' })
  await shortcuts(settings).click()
  await button(settings, 'Lecture').click()
  await check(settings, 'Anti-misoperation optimization').click()
  await settings.getByRole('radio', { name: /^High Definition/ }).click()
  await settings.getByRole('slider').press('ArrowRight')
  await settings.getByRole('radio', { name: 'Cuboid' }).click()
  await check(settings, 'Anonymous').click()
  // What the service must hold after the clicks above. The reply may have further fields, since
  // only these are compared. The shortcuts' checkbox is not among them; it is checked after the
  // restart.
  const config = {
    LectureSlidesConfig: { SlideNavInterval: 0, SlideWForExport: 1280 },
    DanmukuConfig: { SpeedRatio: 0.115, DanmuMode: 3 },
    show_user_profile: false,
  }
  await expect.poll(() => saved(client, 'user_config')).toMatchObject(config)

  await client.restart()
  // The restart ends the windows of the first run, so `settings` must point to a newly opened one.
  settings = await openSetting(client, 'regular-set')
  expect(await shortcuts(settings).isChecked()).toBe(false)
  // This query leads straight to the section with the slider and the shapes; no click on "Lecture"
  // is needed before they are read.
  settings = await openSetting(client, 'regular-set', { id: 4, exclude: 'live' })
  expect(await settings.getByRole('slider').getAttribute('aria-valuetext')).toBe('Fast')
  expect(await settings.getByRole('radio', { name: 'Cuboid' }).isChecked()).toBe(true)
})

it('keeps a choice when an older reply from the service arrives late', async ({ rig }) => {
  const client = await englishClient(rig)
  const settings = await openSetting(client, 'regular-set')
  const network = await settings.context().newCDPSession(settings)
  const urlPattern = '*/language-config*'
  // Pausing at the response stage means that the service has already answered with the old
  // language, while the page has not seen the answer yet. Pausing the request instead would let
  // the service answer later, perhaps with the new choice.
  await network.send('Fetch.enable', { patterns: [{ urlPattern, requestStage: 'Response' }] })
  // The listener must be there before the reload, which sends the request it waits for.
  const answered = new Promise<string>(hold =>
    network.once('Fetch.requestPaused', ({ requestId }) => hold(requestId)),
  )
  await settings.reload()
  const requestId = await answered
  await settings.getByRole('combobox').click()
  await settings.getByRole('option', { name: '简体中文' }).click()
  await expect.poll(() => client.page.evaluate(`i18n.locale.value === 'zh_CN'`)).toBe(true)
  // A second choice made while the old reply is held back. It must outlast the reply to
  // user/config in the same way as the language must outlast its own.
  await dispatchInPage({ page: settings }, 'setRollcallModel', RollcallModel.FLIP)

  // Waiting begins before the held reply is let go; a response that came between the two steps
  // would otherwise be missed.
  const read = settings.waitForResponse(/user\/config/)
  await network.send('Fetch.continueRequest', { requestId })
  await read
  expect(await settings.evaluate('i18n.locale.value')).toBe('zh_CN')
  expect(await stateInPage({ page: settings }, 'rollcallModel')).toBe(RollcallModel.FLIP)
})

it('leads to the sign-in when the service has ended it', async ({ rig, school }) => {
  const client = await englishClient(rig)
  const settings = await openSetting(client, 'regular-set', { id: 5 })
  // Home and the settings read them; a refusal of this request would open the dialog already.
  await expect.poll(async () => (await client.requests('/api/v3/user/config')).length).toBe(2)
  await school.control('sign-out', { person: '林晓燕' })
  // The first change after the sign-out makes the window call the service, and the refusal brings
  // up the dialog that is confirmed next.
  await check(settings, 'Anonymous').click()
  await clickToClose(settings.getByRole('alertdialog').getByRole('button', { name: 'Confirm' }))
  await client.page.waitForURL('**/index.html#/login*')
})

it('helps with questions, log files and a look at the network', async ({ rig, school }) => {
  const client = await rig.client({ language: 'en' })
  const help = await openSetting(client, 'help')
  await button(help, '1. How do I start a lesson?').waitFor()

  // Two buttons can bear this name at once. Playwright refuses to click an ambiguous one, hence
  // first the first and then the last.
  await button(help, 'Export logs').first().click()
  await button(help, 'Export logs').last().click()
  await button(await client.window('/-shell/dialog'), 'Choose').click()
  const archive = join(client.profile, 'Documents/LumoraLog.zip')
  await expect.poll(() => existsSync(archive)).toBe(true)

  await button(help, 'Network Test').click()
  await button(help, 'Start').click()
  await help.getByText('All is well with the network.').waitFor()
  const host = 'www.lumora.example'
  // Of the three results one host's now fails, so the retest must show two green and one red. The
  // high count makes repeated attempts fail as well.
  await school.fail('/', { host, drop: true, times: 99 })
  await button(help, 'Retest').click()
  await button(help, 'Reset the network').waitFor()
  expect([await help.locator('dd .green').count(), await help.locator('dd .red').count()]).toEqual([2, 1])
})

it("tests the live's camera, microphone and speaker, frees each afterwards, and changes the preset's", async ({
  rig,
}) => {
  // The camera delivers a plain green picture, which can be recognised by colour, and the flag
  // makes Chromium grant access to the devices without asking.
  const args = [...(await cameraArgs('green')), '--use-fake-ui-for-media-stream']
  const client = await rig.signedIn({ args })
  await expect.poll(client.state).toMatchObject({ user: { name: '林晓燕' } })
  const settings = await openSetting(client, 'regular-set')
  const captures = await watchCaptures(settings)
  const preview = button(settings, '直播预览')
  const level = async (name: string) =>
    Number(await settings.getByRole('meter', { name }).getAttribute('aria-valuenow'))

  await button(settings, '直播设置').click()
  await expect.poll(() => colourOf(preview)).toBe('green')
  // The preview button is a switch. Turning it off must release the camera, not merely hide the
  // picture, which is why the captures are checked and not the colour.
  await preview.click()
  await expect.poll(captures).toEqual([])
  await preview.click()
  await expect.poll(() => colourOf(preview)).toBe('green')

  await button(settings, '音频设置').click()
  await button(settings, '检测麦克风').click()
  await expect.poll(() => level('输入等级')).toBeGreaterThan(0)
  // Exactly one capture: the microphone's test runs, and the camera of the section before has been
  // let go.
  await expect.poll(captures).toEqual(['audio'])
  await check(settings, '麦克风采集降噪').uncheck()
  await button(settings, '检测扬声器').click()
  await expect.poll(() => level('输出等级')).toBeGreaterThan(0)
  // Starting the speaker's test ends the microphone's, so nothing is being captured although a
  // test is running.
  await expect.poll(captures).toEqual([])

  await clickToClose(button(settings, '视频画面设置'))
  const preset = await client.window('preset')
  // The device controls are inert at first; the section can be used once the attribute has gone.
  await preset.locator('.video-device:not([inert])').waitFor()

  // Another window's engine, which is running already, follows a choice.
  const presetCaptures = await watchCaptures(preset)
  const audio = await openSetting(client, 'regular-set', { id: 303, category: 'live' })
  const microphones = audio.getByRole('group', { name: '麦克风' })
  await microphones.getByRole('button', { name: '检测麦克风', disabled: false }).waitFor()
  await microphones.getByRole('combobox').click()
  await microphones.getByRole('option', { name: 'Fake Audio Input 2' }).click()
  await expect.poll(presetCaptures).toContain('audio')
  // Noise reduction was switched off in the first settings window; this later one must show the
  // same.
  expect(await check(audio, '麦克风采集降噪').isChecked()).toBe(false)
  await expect
    .poll(() =>
      preset.evaluate(`${pageStore}.then(({ state }) => state.live.varizadaConfig.microphone.deviceId)`),
    )
    .not.toBe('default')
})
