/*
 * Signs a teacher out in different situations and checks what becomes of the director's window and
 * of unsaved work. On air the station asks first; in the editor the work is saved before the
 * window closes; without a connection the sign-out can be cancelled. One client is used
 * throughout, so each part starts from the state that the previous one leaves, and the last part
 * signs in another person.
 */
import { expect, it } from '../support/fixtures'
import { openHome } from '../support/sign-in'
import { createScheme, openDirector, savedScheme } from './director'
import { editorReady } from './editor'
import { classroomIdOf, putOnAir } from './on-air'
import { clickToClose } from '../support/waiting'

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
  // The sign-out menu is in the main window, so that window is brought up first.
  await client.send('show-main-win')
  await signOut()
  await station.getByText('结束导播后').waitFor()
  // The question is still open, so the main window must not have gone to the login page.
  expect(await client.route()).not.toContain('login')
  await clickToClose(button('确定', station))
  await expect.poll(() => lessonWindow.isClosed()).toBe(true)

  const director = await openDirector(client, scheme)
  await editorReady(director)
  // Leaves unsaved work in two places, text on a slide and an open card form, so that the sign-out
  // has both to deal with.
  await director.locator('.director-editor-canvas .ProseMirror').first().click()
  await director.keyboard.type('Optics')
  await director.locator('.slide-entry .title').nth(3).click()
  await button('名片', director.locator('.member-entry', { hasText: '林晓燕' })).click()
  const form = director.getByRole('form', { name: '编辑名片' })
  await form.getByLabel('学校/机构').fill('Lumora')
  // Without a connection the user stays signed in, and what is typed stays in the editor.
  for (const window of [page, director]) await window.route('**/api/**', route => route.abort())
  await signOut()
  await director.getByText('名片未能保存').waitFor()
  // Cancelling has to stop the sign-out as a whole: the route stays and the form keeps its text.
  await button('取消', director.getByRole('alertdialog')).click()
  expect(await client.route()).not.toContain('login')
  expect(await form.getByLabel('学校/机构').inputValue()).toBe('Lumora')
  for (const window of [page, director]) await window.unrouteAll()

  // The same sign-out with the connection back. The login page and the closed window come first,
  // and then the service must have the typed text.
  await signOut()
  await expect.poll(() => client.route()).toContain('login')
  await expect.poll(() => director.isClosed()).toBe(true)
  const saved = JSON.stringify(await savedScheme(teacher, scheme.liveCasterId))
  expect(saved).toContain('Optics')

  // The home page publishes its user only after a second.
  await openHome(client, '陈志远')
  const next = await openDirector(client)
  // Waits until the client's state has the new user, so that the list checked next is shown for
  // him.
  await expect.poll(async () => (await client.state()).user).toMatchObject({ name: '陈志远' })
  await next.getByText('新建导播方案').waitFor()

  // His password is changed, which ends his sign-in.
  await school.control('sign-out', { person: '陈志远' })
  // Creating a scheme is the action that brings out that the sign-in has ended.
  await next.getByText('新建导播方案').click()
  await next.getByText('登录失效，请重新登录').waitFor()
  await button('确认', next).click()
  await expect.poll(() => client.route()).toContain('login')
})
