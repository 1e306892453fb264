import { keepServer } from '@/renderer/common/api'
import { i18n } from '@/renderer/ui/i18n'
import { serverList, serverTitle } from '@/shared/service-constants'
import { useStore } from '@/store'
import { switchConfigIndex } from './addin/messages'

/** From now on every call goes to this edition of the service. All windows and the add-in hear of it. */
export function chooseServer(index: number): void {
  const { wechat, name, enName, domain, logo } = serverList.find(one => one.index === index) ?? serverList[0]
  const title = serverTitle({ name, enName }, i18n.locale.value)
  const serverInfo = { name, enName, domain, logo, index, title, wechat }
  useStore().dispatch('setServerInfo', serverInfo)
  // The store's change takes a moment to come back; the next call does not wait for it.
  keepServer(serverInfo)
  switchConfigIndex(index)
}
