import { keepServer } from '@/renderer/common/api'
import { i18n } from '@/renderer/ui/i18n'
import { serverList, serverTitle } from '@/shared/service-constants'
import { useStore } from '@/store'
import { switchConfigIndex } from './addin/messages'

/** Switches all requests to this edition of the service, and notifies every window and the add-in. */
export function chooseServer(index: number): void {
  const { wechat, name, enName, domain, logo } = serverList.find(one => one.index === index) ?? serverList[0]
  const title = serverTitle({ name, enName }, i18n.locale.value)
  const serverInfo = { name, enName, domain, logo, index, title, wechat }
  useStore().dispatch('setServerInfo', serverInfo)
  // The store updates asynchronously; the next request must already use the new server.
  keepServer(serverInfo)
  switchConfigIndex(index)
}
