import { Caller } from '../../service/caller'
import type { ClientUnderTest } from './client'

/** Has courses, lessons and a full week. */
const defaultTeacher = '林晓燕'

/**
 * Signs somebody in without using the login page: the page requests a QR code and a phone confirms it. The
 * cookie and the main window's token are then as after any sign-in. `host` is the chosen edition's.
 */
export async function signIn(client: ClientUnderTest, person = defaultTeacher, host?: string): Promise<void> {
  const token = await client.page.evaluate('request.get(API.login_pre_info).then(reply => reply.data.token)')
  const reply = await new Caller(client.service.address, host).post('/_control/confirm', { token, person })
  if (reply.status !== 200) throw new Error(`${person} could not sign in: ${JSON.stringify(reply)}`)
  await client.page.evaluate(`request.post(API.login, { token: ${JSON.stringify(token)} })`)
}

/** Confirms the suggested server, which a new profile has to do before it can sign in. */
export async function confirmServer({ page }: ClientUnderTest): Promise<void> {
  await page.getByRole('button', { name: /^(确定|OK)$/ }).click()
  await page.locator('.qr img').waitFor()
}

/** From the login page to the home page, signed in as the person of that name. */
export async function openHome(client: ClientUnderTest, name = defaultTeacher): Promise<void> {
  await signIn(client, name)
  await client.open('/index')
  await client.page.getByText(name, { exact: true }).first().waitFor()
}
