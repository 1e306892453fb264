import type { Calls, Notices, PayloadOf, Sends } from '@/shared/channels'
import { BrowserWindow, ipcMain, type IpcMainEvent, type IpcMainInvokeEvent } from '@/shell'
import { isOwnPage } from '../pages'

type Asked<C extends keyof Calls> = Parameters<Calls[C]>[0]
type Answer<C extends keyof Calls> = ReturnType<Calls[C]>

/** Handles one-way messages from pages. The handler also gets the sending window. Errors are logged. */
export function listen<C extends keyof Sends>(
  channel: C,
  handler: (payload: Sends[NoInfer<C>], sender: BrowserWindow) => unknown,
): void {
  ipcMain.on(channel, async (event, payload: Sends[C]) => {
    try {
      await handler(payload, senderOf(event))
    } catch (error) {
      logFailure(channel, error)
    }
  })
}

/**
 * Handles a call from a page. If the handler throws, the error is logged and the page gets `otherwise`; without one its
 * call is rejected and it shows its general message.
 */
export function answer<C extends keyof Calls>(
  channel: C,
  handler: (payload: Asked<C>, sender: BrowserWindow) => Answer<C> | Promise<Answer<C>>,
  ...otherwise: [Answer<C>?]
): void {
  ipcMain.handle(channel, async (event, payload: Asked<C>) => {
    try {
      return await handler(payload, senderOf(event))
    } catch (error) {
      logFailure(channel, error)
      if (otherwise.length > 0) return otherwise[0]
      throw error
    }
  })
}

/** Sends a notice to a window's page. Does nothing if the window is closed. */
export function notify<N extends keyof Notices>(
  win: BrowserWindow | null | undefined,
  notice: N,
  ...payload: PayloadOf<Notices[N]>
): void {
  if (win && !win.isDestroyed()) win.webContents.send(notice, ...payload)
}

/** Throws unless the sender is the top frame of one of our own pages. */
function senderOf(event: IpcMainEvent | IpcMainInvokeEvent): BrowserWindow {
  const frame = event.senderFrame
  const sender = BrowserWindow.fromWebContents(event.sender)
  if (!sender || !frame || frame.parent || !isOwnPage(frame.url)) {
    throw new Error('not one of the client’s own pages')
  }
  return sender
}

const logFailure = (channel: string, error: unknown) => console.error(`[${channel}] exception:%s`, error)
