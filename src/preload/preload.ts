import type { Bridge } from '@/shared/channels'
import { contextBridge, ipcRenderer, type IpcRendererEvent } from 'electron'

// Channel names are checked by the types of `Bridge`, and senders by the main process.
// The preload only forwards.
const bridge: Bridge = {
  platform: process.argv.includes('--platform=darwin') ? 'darwin' : 'win32',
  send: (channel, ...payload) => ipcRenderer.send(channel, ...payload),
  invoke: (channel, ...args) => ipcRenderer.invoke(channel, ...args),
  on: (channel, listener) => {
    const forward = (_event: IpcRendererEvent, notice: Parameters<typeof listener>[0]) => listener(notice)
    ipcRenderer.on(channel, forward)
    return () => ipcRenderer.off(channel, forward)
  },
}

contextBridge.exposeInMainWorld('bridge', bridge)
