import { Caller } from '../../service/caller'
import type { ClientUnderTest } from './client'

/** 林晓燕: courses, lessons and a full week. */
const teacher = '13800000001'

/**
 * Signs somebody in behind the login page's back: the page asks for a QR code and a phone confirms it. The
 * client's cookie and the main window's token are then as after any sign-in. `host` is the chosen edition's.
 */
export async function signIn(client: ClientUnderTest, person = teacher, host?: string): Promise<void> {
  const token = await client.page.evaluate('request.get(API.login_pre_info).then(reply => reply.data.token)')
  await new Caller(client.service.address, host).post('/_control/confirm', { token, person })
  await client.page.evaluate(`request.post(API.login, { token: ${JSON.stringify(token)} })`)
}
