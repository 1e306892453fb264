/** The pages that open beside a presentation while it is edited on macOS. */
import { screen, type BrowserWindowConstructorOptions } from '@/shell'
import { loadPage, queryText, type PageAddress } from '../pages'
import { makeRoomFor, rightColumn } from './beside-powerpoint'
import { windowModule, type WindowKind, type WindowModule } from './window-module'

type Target = Pick<PageAddress, 'route' | 'query'>

/** A window whose page can change its route while it is open. */
interface RoutedWindow extends WindowModule<Target> {
  /** The route on which it was last shown; undefined while it is closed. */
  readonly router: string | undefined
  show(target: Target): void
}

const routeText = ({ route = '', query = {} }: Target) => [route, queryText(query)].filter(Boolean).join('?')

function routedWindow(kind: Omit<WindowKind<Target>, 'address'>): RoutedWindow {
  const address = (target: Target): PageAddress => ({ page: 'teacher', ...target })
  const routed = windowModule<Target>({ ...kind, address })
  const { show } = routed
  let current: Target = {}
  /** The page can change its route by itself. */
  const shownRoute = () => routed.win?.webContents.getURL().split(/#\/?/)[1] ?? routeText(current)

  return Object.defineProperties(routed as RoutedWindow, {
    router: { get: () => routed.win && current.route },
    show: {
      value(target: Target) {
        if (routed.win && shownRoute() !== routeText(target)) void loadPage(routed.win, address(target))
        current = target
        show(target)
      },
    },
  })
}

function overWorkArea(): BrowserWindowConstructorOptions {
  const { width, height } = screen.getPrimaryDisplay().workArea
  return {
    width: width || 680,
    height: height || 450,
    frame: false,
    transparent: true,
    backgroundColor: '#00000000',
    skipTaskbar: true,
  }
}

const editorWidth = 300
const libraryWidth = 340

/** The problem editor, the courses to choose media from and the preview of a medium. */
export const problemSideWindow = routedWindow({
  name: 'problem',
  key: 'moocVideoWin',
  window: () => ({ ...rightColumn(editorWidth), alwaysOnTop: true }),
  initEvent: win => makeRoomFor(win, editorWidth),
})

export const exerciseLibWindow = windowModule({
  name: 'exerciselib',
  key: 'exerciselibWin',
  devTools: 'CommandOrControl+Shift+e',
  appears: 'at once',
  window: () => ({ ...rightColumn(libraryWidth), alwaysOnTop: true }),
  address: () => ({ page: 'exerciselib', route: 'exerciselib' }),
  initEvent: win => makeRoomFor(win, libraryWidth),
})

export const webVideoWindow = windowModule({
  name: 'web-video',
  key: 'webVideoWin',
  closesOnCrash: true,
  window: () => ({ ...overWorkArea(), alwaysOnTop: true }),
  address: () => ({ page: 'teacher', route: 'webvideo' }),
})

export const uploadCardsWindow = routedWindow({
  name: 'cards',
  key: 'libsWin',
  closesOnCrash: true,
  window: overWorkArea,
})

export const userCardWindow = windowModule({
  name: 'mac-user',
  key: 'user',
  window: () => ({ width: 260, height: 348, frame: false, alwaysOnTop: true, skipTaskbar: true }),
  address: () => ({ page: 'teacher', route: 'user' }),
})
