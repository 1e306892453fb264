import { serverList } from '@/shared/service-constants'
import { useStore } from '@/store'
import { API } from './api'
import { bridge } from './bridge'
import { CallFailure, callService, unwrap } from './call-service'

export const serviceOrigin = (): string =>
  `https://${useStore().state.serverInfo.domain || serverList[0].domain}`

/**
 * An address that signs the user in to the service's web site and goes on to the path `next`. It works once and
 * must not be logged. Rejects with a `CallFailure`.
 */
export async function fetchSignOnLink(next: string): Promise<string> {
  const reply = unwrap(await callService('GET', API.index.get_sso_token))
  if (!reply) throw new CallFailure('bad-response')
  await bridge.invoke('allow-sign-on', reply.token)
  return `${serviceOrigin()}/link/desktop_links?${new URLSearchParams({ crypt: reply.token, next })}`
}
