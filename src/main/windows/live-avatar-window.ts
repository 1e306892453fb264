import { isMac } from '@/shared/platform'
import type { Rectangle } from '@/shell'
import { AddinLink, lumo } from '../lumo'
import { subscribe } from '../subscribe'
import { avatarBounds, foldedBounds, foldedSize, unfoldedBounds } from './live-avatar-bounds'
import { raiseOverlay } from './overlays'
import { isScreening } from './slide-show'
import { windowModule } from './window-module'

/** The bounds before folding. Null while the window is not folded. */
let oBounds: Rectangle | null = null

/** On macOS the slide show's keys reach us only through the main window. */
function returnFocus(): void {
  if (isMac() && isScreening()) lumo.windows.main?.focus()
}

function onBlur(): void {
  if (lumo.addin === AddinLink.NONE) return
  raiseOverlay('liveAvatarWin', 20)
  returnFocus()
}

const avatar = windowModule({
  name: 'liveAvatarWin',
  key: 'liveAvatarWin',
  closesOnCrash: true,
  // The lesson window takes the keys that turn the slides.
  appears: 'inactive',
  bounds: ({ bounds }) => avatarBounds(bounds),
  window: () => ({
    minWidth: foldedSize.width,
    minHeight: foldedSize.height,
    frame: false,
    transparent: true,
    hasShadow: false,
    roundedCorners: false,
    skipTaskbar: true,
    maximizable: false,
    fullscreenable: false,
    webPreferences: { backgroundThrottling: false },
  }),
  level: 'screen-saver',
  address: () => ({ page: 'teacher', route: '/virtual-background' }),
  initEvent(win) {
    oBounds = null
    win.setAspectRatio(1)
    const unsubscribe = subscribe(win, { blur: onBlur })
    return () => {
      unsubscribe()
      returnFocus()
    }
  },
})

const getCurrScreenBounds = () => avatar.getCurrentScreen()?.bounds

/** The teacher's camera, floating over the slides during a live broadcast. */
export const liveAvatarWindow = Object.assign(avatar, {
  setFoldWindow(): void {
    const { win } = avatar
    const display = getCurrScreenBounds()
    if (!win || !display || oBounds) return
    win.setAspectRatio(0)
    oBounds = win.getBounds()
    win.setBounds(foldedBounds(oBounds, display))
  },

  setUnFoldWindow(): void {
    const { win } = avatar
    const display = getCurrScreenBounds()
    if (!win || !display || !oBounds) return
    win.setBounds(unfoldedBounds(win.getBounds(), oBounds, display))
    oBounds = null
    win.setAspectRatio(1)
  },
})
