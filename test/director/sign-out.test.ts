import { expect, it } from '../support/fixtures'
import { openHome } from '../support/sign-in'
import { createScheme, openDirector, savedScheme } from './director'
import { editorReady } from './editor'
import { classroomIdOf, putOnAir } from './on-air'

it('saves and closes when its user signs out, but asks first on air', async ({
  signedIn: client,
  school,
}) => {
  const { button, page } = client
  const teacher = await school.phoneOf('林晓燕')
  const scheme = await createScheme(teacher, { classroomId: await classroomIdOf(teacher, '2024级2班') })
  async function signOut(): Promise<void> {
    await page.getByText('林晓燕').first().hover()
    await button('退出').click()
    await button('确认').click()
  }

  const { station, lessonWindow } = await putOnAir(client, scheme)
  await client.send('show-main-win')
  await signOut()
  await station.getByText('结束导播后').waitFor()
  expect(await client.route()).not.toContain('login')
  await button('确定', station).evaluate((confirm: HTMLElement) => void setTimeout(() => confirm.click()))
  await expect.poll(() => station.isClosed() && lessonWindow.isClosed()).toBe(true)

  const director = await openDirector(client, scheme)
  await editorReady(director)
  await director.locator('.director-editor-canvas .ProseMirror').first().click()
  await director.keyboard.type('Optics')
  await signOut()
  await expect.poll(() => client.route()).toContain('login')
  expect(director.isClosed()).toBe(true)
  expect(JSON.stringify(await savedScheme(teacher, scheme.liveCasterId))).toContain('Optics')

  // The home page publishes its user only after a second.
  await openHome(client, '陈志远')
  const next = await openDirector(client)
  await expect.poll(async () => (await client.state()).user).toMatchObject({ name: '陈志远' })
  await next.getByText('新建导播方案').waitFor()
})
