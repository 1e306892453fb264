import type { SettingWindow } from '@/shared/channels/settings'
import { isMac } from '@/shared/platform'
import type { BrowserWindow } from '@/shell'
import { lumo } from '../lumo'
import { loadPage } from '../pages'
import { whenHandleIsKnown } from './native-handle'
import { isScreening } from './slide-show'
import { openWindow, windowModule } from './window-module'

const sizes: Record<string, [width: number, height: number]> = {
  aboutus: [660, 460],
  'regular-set': [640, 600],
  feedback: [840, 640],
  setting: [680, 490],
  help: [640, 560],
}

/** The spinner that covers the window until its page has rendered. */
let loadingView: BrowserWindow | undefined

/** Settings, about, help and the like: one such window at a time, each with a fresh page. */
export const settingsWindow = windowModule<SettingWindow>({
  name: 'setting',
  key: 'settingWin',
  closesOnCrash: true,
  replaced: true,
  appears: 'at once',
  window({ router = '' }) {
    const [width, height] = sizes[router] ?? [680, 450]
    return {
      width,
      height,
      show: false,
      frame: false,
      transparent: true,
      maximizable: false,
      hasShadow: false,
    }
  },
  address: ({ router, query }) => ({ page: 'teacher', route: router ?? 'setting', query }),
  initEvent(win) {
    const view = coverWithSpinner(win)
    return () => {
      if (!view.isDestroyed()) view.destroy()
      // The next settings window, which has replaced this one, keeps the focus.
      if (!isMac() || !isScreening() || lumo.willQuitApp || settingsWindow.win) return
      lumo.main.show()
      console.log('焦点还给主窗口')
    }
  },
})

export function openSettings(options: SettingWindow): void {
  const win = settingsWindow.create(options)
  if (staysOnTop(options.router)) win.setAlwaysOnTop(true, 'pop-up-menu')
  if (options.from === 'addin') win.showInactive()
  else win.show()
  lumo.store.dispatch('setSettingHandle', 0)
  whenHandleIsKnown(win, handle => lumo.store.dispatch('setSettingHandle', handle))
}

/** Pages that are read beside other programs are not always-on-top, except over a slide show. */
function staysOnTop(router = ''): boolean {
  // The main window is, during a sign-in that the add-in has asked for.
  if (!isScreening() && lumo.main.win?.isAlwaysOnTop()) return true
  if (router === 'regular-set' && !isMac() && isScreening()) return true
  return !['regular-set', 'feedback', 'help', 'aboutus'].includes(router)
}

function coverWithSpinner(win: BrowserWindow): BrowserWindow {
  const inset = 20
  const { x, y, width, height } = win.getBounds()
  const place = { x: x + inset, y: y + inset, width: width - 2 * inset, height: height - 2 * inset }
  const view = openWindow({
    ...place,
    parent: win,
    show: false,
    frame: false,
    resizable: false,
    focusable: false,
    skipTaskbar: true,
  })
  win.on('move', () => {
    const [x = 0, y = 0] = win.getPosition()
    if (!view.isDestroyed()) view.setPosition(x + inset, y + inset)
  })
  // Until then it would be a white rectangle.
  view.once('ready-to-show', () => view.showInactive())
  void loadPage(view, { page: 'loading' })
  // A page that never reports must not stay covered.
  win.webContents.once('did-finish-load', () => setTimeout(() => view.isDestroyed() || view.destroy(), 3000))
  loadingView = view
  view.once('closed', () => {
    if (loadingView === view) loadingView = undefined
  })
  return view
}

/** The settings page has rendered. */
export function stopLoadingView(): void {
  setImmediate(() => loadingView?.destroy())
}
