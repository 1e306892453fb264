import { AssistantLayout } from '@/shared/ai-constants'
import type { FromAddin } from '@/shared/addin-messages'
import { isMac } from '@/shared/platform'
import { screen } from '@/shell'
import { lumo } from '../lumo'
import { isPPTMinimized } from '../platform/minimized-window'
import { panelBounds, panelWidth, presentationBounds, toolbarPosition, toolbarSize } from './assistant-bounds'
import type { AddinScreen, Edges } from './assistant-bounds'
import { whenHandleIsKnown } from './native-handle'
import { placeWindow, queueUntilReady, windowModule, type WindowModule } from './window-module'

type Presentation = Omit<FromAddin<'prepassistantwnd'>, 'op'>

const title = '智能备课助手'

/** The presentation that the assistant was last opened for. */
let presentation: Presentation = {}
/** The handle that the add-in knows. */
let hwnd: number | undefined
let addinScreens: AddinScreen[] = []

/** The display that holds the presentation's window. */
function workAreaOf({ winleft = 0, wintop = 0, winright, winbottom }: Presentation) {
  if (!winright || !winbottom) return screen.getPrimaryDisplay().workArea
  const edges = inScaledUnits({ left: winleft, top: wintop, right: winright, bottom: winbottom })
  return screen.getDisplayMatching(rectangleOf(edges)).workArea
}

const panel: ReturnType<typeof queueUntilReady<WindowModule<Presentation>>> = queueUntilReady(
  windowModule<Presentation>({
    name: 'assistant',
    closesOnCrash: true,
    appears: 'at once',
    level: isMac() ? 'floating' : 'pop-up-menu',
    devTools: 'CommandOrControl+Shift+k',
    window: shown => ({
      ...panelBounds(workAreaOf(shown), AssistantLayout.INSERT),
      minWidth: 300,
      title,
      frame: false,
      roundedCorners: false,
      skipTaskbar: true,
      autoHideMenuBar: true,
    }),
    address: () => ({
      page: 'assistant',
      route: 'ai-assistant',
      query: presentation.presname ? { title: presentation.presname } : undefined,
    }),
    initEvent: closeWithPresentation,
  }),
)

/** On macOS the add-in link watches the presentations. */
function closeWithPresentation(): (() => void) | undefined {
  if (isMac()) return undefined
  const timer = setInterval(async () => {
    const { ppthwnd } = presentation
    try {
      if (!ppthwnd || !(await isPPTMinimized(ppthwnd))) return
      aiAssistantWindow.close()
      assistantToolbarWindow.close()
    } catch (error) {
      console.error('[assistant-ppt-hwnd] exception:%s', error)
    }
  }, 2000)
  return () => clearInterval(timer)
}

/** The lesson-prep assistant, a column beside the presentation that is being edited. */
export const aiAssistantWindow = Object.assign(panel, {
  /** Opens the window for this presentation, or for the last one. */
  open(shown: Presentation = {}): void {
    const known = Object.entries(shown).filter(([, value]) => value)
    if (shown.prespath && shown.prespath !== presentation.prespath) {
      // Saving it under another name changes a presentation's path, but not its window. On macOS none is named.
      const isRenamed = !shown.ppthwnd || String(shown.ppthwnd) === String(presentation.ppthwnd)
      // Each presentation has a conversation of its own.
      if (presentation.prespath && !isRenamed) panel.destroy()
      presentation = {}
    }
    presentation = { ...presentation, ...Object.fromEntries(known) }
    panel.show(shown)
    whenHandleIsKnown(panel.win!, handle => {
      hwnd = handle
      lumo.store.dispatch('sendAddinMsg', { op: 'prepassistantwnd', hwnd })
    })
    if (screen.getAllDisplays().length < 2) return
    setTimeout(() => lumo.store.dispatch('sendAddinMsg', { op: 'allscreensbounds' }), 1000)
  },

  close(): void {
    if (!panel.win) return
    lumo.store.dispatch('sendAddinMsg', { op: 'closeprepassistantwnd', hwnd })
    panel.win.close()
  },

  /** Closes the window if it belongs to a presentation of this name. */
  tryClose(name: string): boolean {
    if (!panel.win || !presentation.prespath?.includes(name)) return false
    panel.win.close()
    return true
  },

  setWin32Screens(screens: AddinScreen[]): void {
    if (screens.length > 0) addinScreens = screens
  },

  /** Arranges the window and the presentation's on the display that holds this one. */
  setLayout(layout: AssistantLayout): void {
    const display = panel.getCurrentScreen()
    if (!panel.win || !display) return
    placeWindow(panel.win, panelBounds(display.workArea, layout))
    if (isMac()) {
      const { x, y, width, height } = display.workArea
      const taken = layout === AssistantLayout.LEFT_RIGHT ? panelWidth : 0
      lumo.macAddin?.setPowerpointBounds(x, y, width - taken, height)
      return
    }
    const place = presentationBounds(display, screen.getPrimaryDisplay(), layout, addinScreens)
    const { x: left, y: top, width, height } = place
    lumo.store.dispatch('sendAddinMsg', { op: 'setpptwndpos', left, top, width, height })
  },
})

const toolbar = windowModule({
  name: 'assistant-toolbar',
  closesOnCrash: true,
  appears: 'inactive',
  level: 'screen-saver',
  devTools: 'CommandOrControl+Shift+p',
  window: () => ({
    ...toolbarSize,
    title,
    frame: false,
    transparent: true,
    backgroundColor: '#00000000',
    hasShadow: false,
    resizable: false,
    skipTaskbar: true,
    autoHideMenuBar: true,
  }),
  address: () => ({ page: 'assistant', route: 'assistant-toolbar' }),
})

/** The selected shapes on the screen; on macOS also their presentation. */
type Shapes = Edges & Pick<Presentation, 'prespath' | 'presname'>

/** The presentation whose shapes are selected; known on macOS only. */
let edited: Pick<Presentation, 'prespath' | 'presname'> = {}

/** The button beside the shapes that are selected in the presentation. */
export const assistantToolbarWindow = Object.assign(toolbar, {
  showBeside({ prespath, presname, ...shapes }: Shapes): void {
    edited = { prespath: prespath || edited.prespath, presname: presname || edited.presname }
    toolbar.show()
    const edges = inScaledUnits(shapes)
    const place = toolbarPosition(edges, screen.getDisplayMatching(rectangleOf(edges)).workArea)
    if (toolbar.win) placeWindow(toolbar.win, { ...place, ...toolbarSize })
  },

  getPPTInfo: () => edited,

  /** Closes the window if it belongs to a presentation of this name. */
  tryClose(name: string): void {
    if (edited.prespath?.includes(name)) toolbar.close()
  },
})

const rectangleOf = ({ left, top, right, bottom }: Edges) => ({
  ...{ x: left, y: top },
  ...{ width: right - left, height: bottom - top },
})

/** The add-in on Windows counts physical pixels. */
function inScaledUnits(edges: Edges): Edges {
  if (isMac()) return edges
  const { left, top, right, bottom } = edges
  const start = screen.screenToDipPoint({ x: left, y: top })
  const end = screen.screenToDipPoint({ x: right, y: bottom })
  return {
    left: Math.trunc(start.x),
    top: Math.trunc(start.y),
    right: Math.trunc(end.x),
    bottom: Math.trunc(end.y),
  }
}
