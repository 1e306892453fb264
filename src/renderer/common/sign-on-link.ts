import { serverList } from '@/shared/service-constants'
import { useStore } from '@/store'
import { API } from './api'
import { callService } from './call-service'

/**
 * An address that signs the user in to the service's web site and goes on to the path `next`. It works once and
 * must not be logged. Returns undefined if the request fails.
 */
export async function fetchSignOnLink(next: string): Promise<string | undefined> {
  const { data } = await callService('GET', API.index.get_sso_token)
  if (!data) return undefined
  return `${serviceOrigin()}/link/desktop_links?${new URLSearchParams({ crypt: data.token, next })}`
}

export const serviceOrigin = (): string =>
  `https://${useStore().state.serverInfo.domain || serverList[0].domain}`
