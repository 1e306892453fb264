/*
 * Sets up two windows for live broadcasts by handing their options to `windowModule`. The preset
 * window can own the floating camera, and gives it up when it closes.
 */
import { subscribe } from '../subscribe'
import { liveAvatarWindow } from './live-avatar-window'
import { windowModule } from './window-module'

/** Where the teacher prepares a live broadcast outside a lesson. */
export const livePresetWindow = windowModule({
  name: 'preset',
  key: 'preset',
  devTools: 'CommandOrControl+Shift+G',
  window: () => ({ width: 720, height: 660, autoHideMenuBar: true }),
  address: () => ({ page: 'teacher', route: '/preset' }),
  // `release` ignores a window that is not the owner, so closing this one leaves a camera alone
  // that the lesson has taken over.
  initEvent: win => subscribe(win, { close: () => liveAvatarWindow.release(win) }),
})

const previewSize = { width: 500, height: 307 }

/** Shows the picture that is being pushed. */
export const livePreviewWindow = windowModule({
  name: 'livePreview',
  key: 'livePreview',
  devTools: 'CommandOrControl+Shift+P',
  // Flush with the bottom right corner: a display of 1920 by 1080 at 0, 0 gives x 1420 and y 773.
  bounds: ({ bounds }) => ({
    x: bounds.x + bounds.width - previewSize.width,
    y: bounds.y + bounds.height - previewSize.height,
    ...previewSize,
  }),
  // Chromium would slow down the page's timers in the background if throttling stayed on.
  window: () => ({
    autoHideMenuBar: true,
    maximizable: false,
    fullscreenable: false,
    webPreferences: { backgroundThrottling: false },
  }),
  level: 'screen-saver',
  address: () => ({ page: 'teacher', route: '/live-preview' }),
})
