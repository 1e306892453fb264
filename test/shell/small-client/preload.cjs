/* eslint-disable @typescript-eslint/no-require-imports -- a preload is CommonJS */
const { contextBridge, ipcRenderer } = require('electron')

contextBridge.exposeInMainWorld('bridge', {
  argv: process.argv,
  send: (channel, ...args) => ipcRenderer.send(channel, ...args),
  invoke: (channel, ...args) => ipcRenderer.invoke(channel, ...args),
  // Drops the IPC event, which carries the sender, and hands the page's listener just the
  // arguments that came with the message.
  on: (channel, listener) => ipcRenderer.on(channel, (_event, ...args) => listener(...args)),
})
