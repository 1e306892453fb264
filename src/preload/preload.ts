import type { Bridge } from '@/shared/channels'
import { bridgedFrameName } from '@/shared/embedded-bridge'
import { contextBridge, ipcRenderer, webFrame, type IpcRendererEvent } from 'electron'
import { exposeEmbeddedBridge } from './embedded-bridge'

// Channel names are checked by the types of `Bridge`, and senders by the main process.
// The preload only forwards.
function exposeBridge(): void {
  const bridge: Bridge = {
    platform: process.argv.includes('--platform=darwin') ? 'darwin' : 'win32',
    send: (channel, ...payload) => ipcRenderer.send(channel, ...payload),
    invoke: (channel, ...args) => ipcRenderer.invoke(channel, ...args),
    on: (channel, listener) => {
      const forward = (_event: IpcRendererEvent, notice: Parameters<typeof listener>[0]) => listener(notice)
      ipcRenderer.on(channel, forward)
      return () => ipcRenderer.off(channel, forward)
    },
    clearCache: () => webFrame.clearCache(),
  }
  contextBridge.exposeInMainWorld('bridge', bridge)
}

// The preload runs in every frame. Frames hold outside pages, which must never get our channels.
if (window === window.top) exposeBridge()
else if (window.parent === window.top && window.name === bridgedFrameName) exposeEmbeddedBridge()
