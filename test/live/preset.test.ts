/*
 * Saves a preset in its own window and checks that the next live's dialog opens with it, for the
 * teacher who saved it and not for another. `choicesIn` reads four settings off the dialog, in the
 * same way for both teachers. They use the same client one after the other, so choices kept for
 * the computer instead of the teacher would show. The four values expected for the second teacher
 * all differ from the saved ones.
 */
import type { Locator } from 'playwright-core'
import { expect, it } from '../support/fixtures'
import { enterLesson, seededLesson } from '../support/lesson'
import { openHome } from '../support/sign-in'
import { headlessLiveArgs, openVideoDialog } from '../support/video-live'

async function choicesIn(view: Locator) {
  return {
    layout: (await view.getByRole('radio', { checked: true }).innerText()).trim(),
    quality: (await view.locator('.live-definition').getByRole('button').innerText()).trim(),
    hidesReplay: await view.getByLabel('结课后隐藏回放').isChecked(),
    microphone: await view.getByRole('button', { name: '麦克风', exact: true }).getAttribute('aria-pressed'),
  }
}

it('opens the next live with the saved preset, but not for another teacher', async ({ rig }) => {
  const client = await rig.signedIn({ as: seededLesson.teacher, args: await headlessLiveArgs() })
  const { button } = client
  await client.send('open-live-preset', {})
  const preset = await client.window('#/preset')
  await preset.locator('.video-device:not([inert])').waitFor()
  await preset.locator('.live-definition').getByRole('button').click()
  await preset.getByRole('option', { name: '高清 720P' }).click()
  await preset.getByText('结课后隐藏回放').click()
  await button('麦克风', preset).click()
  await preset.getByRole('radio', { name: '自定义' }).click()
  await button('保存', preset).click()
  await preset.getByText('保存成功').waitFor()
  await preset.close()

  await enterLesson(client)
  const dialog = await openVideoDialog(client)
  await expect
    .poll(() => choicesIn(dialog))
    .toEqual({ layout: '自定义', quality: '高清', hidesReplay: true, microphone: 'false' })

  await client.open('/login')
  await client.page.locator('.login-page').waitFor()
  await openHome(client, '林晓燕')
  await enterLesson(client, 'GS8E6')
  await openVideoDialog(client)
  // A locator searches anew at each use, so `dialog` also finds the one that was opened after the
  // second sign-in.
  await expect
    .poll(() => choicesIn(dialog))
    .toEqual({ layout: '经典录屏', quality: '流畅', hidesReplay: false, microphone: 'true' })
})
