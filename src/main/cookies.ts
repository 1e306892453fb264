import { deployment } from '@/shared/deployment'
import type { User } from '@/shared/records/user'
import { serverList, serviceHosts } from '@/shared/service-constants'
import { session, type Cookie } from '@/shell'
import { lumo } from './lumo'

const store = () => session.defaultSession.cookies

/** Never rejects: if the cookie store can't be read, returns an empty list and the error. */
export async function getAllCookies(): Promise<{ cookies: Cookie[]; error?: unknown }> {
  try {
    return { cookies: await store().get({}) }
  } catch (error) {
    return { cookies: [], error }
  }
}

export async function getTargetCookie(name: string): Promise<string | undefined> {
  const { cookies } = await getAllCookies()
  console.log('获取cookie => ', name)
  return cookies.find(cookie => cookie.name === name)?.value
}

/** A cookie of the chosen (or default) edition of the service. */
async function serviceCookie(name: string): Promise<Cookie | undefined> {
  const domain = lumo.store.state.serverInfo.domain || serverList[0].domain
  const { cookies } = await getAllCookies()
  return cookies.find(cookie => cookie.name === name && cookie.domain === domain)
}

export const csrfToken = async (): Promise<string> => (await serviceCookie('csrftoken'))?.value ?? ''

/** Copies the session cookie to the store, for the add-in link. */
export async function storeSession(): Promise<void> {
  const sid = await serviceCookie('sid')
  if (!sid) return
  lumo.store.dispatch('setSid', sid.value)
  // The browser writes cookies only every half minute; a power cut before that would sign the teacher out.
  store()
    .flushStore()
    .catch(error => console.error('[cookies] exception:%s', error))
}

export async function clearUserLoginCookies(): Promise<void> {
  const { cookies } = await getAllCookies()
  await remove(
    cookies.filter(cookie => cookie.name === 'sid' || cookie.name === 'sessionid'),
    '公共电脑清理: ',
  )
}

export function isSharedComputer(): boolean {
  const { normalSet, featureFlags } = lumo.store.state
  return Boolean(normalSet.shareddesktop || featureFlags.prepackaged)
}

/**
 * On a computer that several teachers share, the next one must not find the last one signed in. Resolves to whether
 * this is one.
 */
export async function signOutIfShared(): Promise<boolean> {
  if (!isSharedComputer()) return false
  lumo.store.dispatch('setUser', null)
  lumo.store.dispatch('setAuth', '')
  await clearUserLoginCookies()
  // Only now: a question of the add-in may have copied it from the cookies once more.
  lumo.store.dispatch('setSid', '')
  return true
}

/** The `wpsdoc` session: the teacher's sign-in to the cloud document service, which is not ours to end. */
const inWpsdoc = ({ domain = '' }: Cookie) => `.${domain}`.endsWith(`.${deployment.wpsDocumentHost}`)

export async function clearUserCookies(): Promise<void> {
  console.log('登出清理本地cookie')
  const { cookies } = await getAllCookies()
  await remove(
    cookies.filter(cookie => !inWpsdoc(cookie)),
    '清理本地cookie: ',
  )
}

const isOfService = ({ domain = '' }: Cookie) =>
  serviceHosts.some(host => `.${host}`.endsWith(`.${domain.replace(/^\./, '')}`))

/**
 * Pages that we embed have sign-ins of their own, to the cloud documents or a meeting account. They stay for the same
 * user, whether the last sign-out was asked for or not, and nobody else may find them.
 */
export async function keepOutsideSignIns({ id }: User): Promise<void> {
  const { serverInfo, outsideUser } = lumo.store.state
  const user = `${serverInfo.index}/${id}`
  if (user === outsideUser) return
  const { cookies } = await getAllCookies()
  await remove(
    cookies.filter(cookie => !isOfService(cookie)),
    '清理其他用户cookie: ',
  )
  lumo.store.dispatch('setOutsideUser', user)
}

async function remove(cookies: Cookie[], label: string): Promise<void> {
  for (const cookie of cookies) {
    await store().remove(cookieAddress(cookie), cookie.name)
    console.log(label, cookie.name)
  }
  // The file on disk is otherwise written some time later, and the next start would find them again.
  await store().flushStore()
}

/** A URL that the cookie would be sent to. `cookies.remove` identifies cookies by one. */
export function cookieAddress({ secure, domain = '', path = '/' }: Partial<Cookie>): string {
  const host = domain.startsWith('.') ? `www${domain}` : domain
  return `${secure ? 'https' : 'http'}://${host}${path}`
}
