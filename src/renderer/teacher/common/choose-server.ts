import { storageAvailable } from '@/renderer/common/common-utils'
import { i18n } from '@/renderer/ui/i18n'
import type { ServerInfo } from '@/shared/records/server'
import { serverList, serverTitle } from '@/shared/service-constants'
import { useStore } from '@/store'
import { switchConfigIndex } from './addin/messages'

/** From now on every call goes to this edition of the service. All windows and the add-in hear of it. */
export function chooseServer(index: number): void {
  const { wechat, name, enName, domain, logo } = serverList.find(one => one.index === index) ?? serverList[0]
  const title = serverTitle({ name, enName }, i18n.locale.value)
  const serverInfo = { name, enName, domain, logo, index, title, wechat }
  useStore().dispatch('setServerInfo', serverInfo)
  setLocalServer(serverInfo)
  switchConfigIndex(index)
}

let isChecked = false

/**
 * Calls to the service read their host from the local storage. At the start of a window the store knows better;
 * later a choice stands in the storage first.
 */
export function checkLocalServer(): void {
  if (isChecked) return
  isChecked = true
  const { serverInfo } = useStore().state
  if (serverInfo.domain) setLocalServer(serverInfo)
}

function setLocalServer(serverInfo: ServerInfo): void {
  if (storageAvailable(localStorage)) localStorage.setItem('serverInfo', JSON.stringify(serverInfo))
}
