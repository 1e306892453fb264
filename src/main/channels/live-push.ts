import { BrowserWindow } from '@/shell'
import { startLivePush, type LivePush } from '../live/live-push'
import { subscribe } from '../subscribe'
import { answer, listen, notify } from './answer'

export function answerLivePush(): void {
  const pushes = new WeakMap<BrowserWindow, LivePush & { pushId: number }>()

  function pushOf(win: BrowserWindow, pushId: number): LivePush | undefined {
    const push = pushes.get(win)
    return push?.pushId === pushId ? push : undefined
  }

  listen('live-push-begin', async ({ pushId, pushUrl }, win) => {
    pushes.get(win)?.stop()
    const started = startLivePush(pushUrl, progress =>
      notify(win, 'live-push-progress', { pushId, ...progress }),
    )
    const push = { pushId, ...started }
    pushes.set(win, push)
    const subscriptions = [
      subscribe(win, { closed: push.stop }),
      subscribe(win.webContents, { 'render-process-gone': push.stop }),
    ]
    const reason = await push.ended
    for (const unsubscribe of subscriptions) unsubscribe()
    if (pushes.get(win) !== push) return
    pushes.delete(win)
    if (reason) notify(win, 'live-push-failed', { pushId, reason })
  })
  listen('live-push-piece', ({ pushId, bytes }, win) => pushOf(win, pushId)?.write(bytes))
  listen('live-push-end', ({ pushId }, win) => pushOf(win, pushId)?.stop())

  const excluded = new WeakSet<BrowserWindow>()
  const lists = new WeakMap<BrowserWindow, number[]>()
  answer(
    'live-exclude-windows',
    (list, sender) => {
      lists.set(sender, list)
      const windows = BrowserWindow.getAllWindows()
      const ids = windows.flatMap(win => lists.get(win) ?? [])
      let hasChanged = false
      for (const win of windows) {
        // On macOS the native handle is another number.
        const isListed = ids.includes(Number(win.getMediaSourceId().split(':')[1]))
        if (isListed === excluded.has(win)) continue
        hasChanged = true
        win.setContentProtection(isListed)
        if (isListed) excluded.add(win)
        else excluded.delete(win)
      }
      return hasChanged
    },
    false,
  )
}
