import type { Notices, PayloadOf } from '@/shared/channels'
import { isMac } from '@/shared/platform'
import type { BrowserWindow, Rectangle } from '@/shell'
import { notify } from '../channels/answer'
import { AddinLink, lumo } from '../lumo'
import { subscribe } from '../subscribe'
import { avatarBounds, foldedBounds, foldedSize, unfoldedBounds } from './live-avatar-bounds'
import { raiseOverlay } from './overlays'
import { isScreening, returnFocusToShow } from './slide-show'
import { windowModule } from './window-module'

/** The bounds before folding. Null while the window is not folded. */
let oBounds: Rectangle | null = null

/** The window whose camera is shown. Undefined while the floating camera is closed. */
let owner: BrowserWindow | undefined

function onBlur(): void {
  if (lumo.addin === AddinLink.NONE) return
  raiseOverlay('liveAvatarWin', 20)
  // There the keys of PowerPoint's show reach us only through the main window.
  if (isMac() && isScreening()) returnFocusToShow()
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
  raiseAfter: 50,
  address: () => ({ page: 'teacher', route: '/virtual-background' }),
  initEvent(win) {
    oBounds = null
    win.setAspectRatio(1)
    let moved: NodeJS.Timeout | undefined
    const unsubscribe = subscribe(win, {
      blur: onBlur,
      // macOS reports each step, and those that are not the user's.
      moved() {
        clearTimeout(moved)
        moved = setTimeout(liveAvatarWindow.onUsed, 200)
      },
    })
    return () => {
      unsubscribe()
      clearTimeout(moved)
      returnFocusToShow()
      // Not released: the system has closed it, or its page has crashed.
      notify(owner, 'live-avatar-closed')
      owner = undefined
    }
  },
})

const getCurrScreenBounds = () => avatar.getCurrentScreen()?.bounds

/**
 * The teacher's camera, floating over the slides during a live broadcast. It belongs to the window that opens it; the
 * lesson takes it from the preset window, but never the other way round.
 */
export const liveAvatarWindow = Object.assign(avatar, {
  belongsTo: (win: BrowserWindow): boolean => win === owner,

  /** Another window's camera must not get into the picture. */
  sendFrom<N extends keyof Notices>(win: BrowserWindow, notice: N, ...payload: PayloadOf<Notices[N]>): void {
    if (win === owner) avatar.send(notice, ...payload)
  },

  enable(win: BrowserWindow, enable: boolean): void {
    if (owner && owner !== win) {
      if (!enable || win !== lumo.windows.main) return
      liveAvatarWindow.release(owner)
    }
    if (enable) owner = win
    if (owner) avatar.toggle(enable)
  },

  release(win: BrowserWindow): void {
    if (owner !== win) return
    owner = undefined
    avatar.destroy()
  },

  /** The user has moved it, or pressed one of its buttons. */
  onUsed(): void {
    if (avatar.win?.isFocused()) returnFocusToShow()
  },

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
