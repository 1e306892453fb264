import {
  isChannelMessage,
  isOwnLink,
  linkChannel,
  navigationChannel,
  type ChannelMessage,
} from '@/shared/embedded-bridge'
import { contextBridge } from 'electron'

/**
 * Gives an embedded page `$brige`, with which it talks to the page around it. The service's pages expect the
 * names and signatures of `ipcRenderer`, but these are window messages: nothing reaches the main process.
 */
export function exposeEmbeddedBridge(): void {
  console.log('$brig')
  // The page's own scripts may replace these later.
  const host = window.parent
  const listen = window.addEventListener.bind(window)

  const ipcRenderer = {
    on(channel: string, listener: (event: object, message: unknown) => void): void {
      listen('message', ({ source, data }: MessageEvent<unknown>) => {
        if (source === host && isChannelMessage(data) && data.$brige === channel) listener({}, data.message)
      })
    },
    sendToHost(channel: string, message: unknown): void {
      host.postMessage({ $brige: channel, message } satisfies ChannelMessage, '*')
    },
  }
  const { navigation } = window as { navigation?: EventTarget }
  navigation?.addEventListener('currententrychange', () =>
    ipcRenderer.sendToHost(navigationChannel, location.href),
  )
  navigation?.addEventListener('navigate', event => {
    const { url } = (event as NavigateEvent).destination
    if (!isOwnLink(url)) return
    event.preventDefault()
    ipcRenderer.sendToHost(linkChannel, url)
  })
  try {
    contextBridge.exposeInMainWorld('$brige', { ipcRenderer })
  } catch (error) {
    console.error(error)
  }
}
