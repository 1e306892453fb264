import { indexIpc } from '@/renderer/common/index-ipc'
import { serverList } from '@/shared/service-constants'

/** The product's own web site, whichever server the teacher has chosen. */
export const webSite = `https://${serverList[0].domain}`

/** Opens one of its pages in the system browser. */
export function openWebSite(path = '/', query: Record<string, string> = {}): void {
  const address = new URL(path, webSite)
  address.search = new URLSearchParams(query).toString()
  indexIpc.openExternal(address.href)
}
