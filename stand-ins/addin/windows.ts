import { app, BrowserWindow, screen } from '@/shell'
import x11, { type XDisplay } from 'x11'
import type { OpenPresentation, Program } from './state'

/** Opens the edit view, and the full-screen show whenever one runs. `onClosed` is for the edit view. */
export async function openWindows(addin: Program, address: string, onClosed: () => void): Promise<void> {
  await app.whenReady()
  const { state } = addin
  const displayOf = ({ display }: OpenPresentation) =>
    screen.getAllDisplays()[display] ?? screen.getPrimaryDisplay()
  const countDisplays = () => {
    state.displays = screen.getAllDisplays().length
    addin.emit('change')
  }
  countDisplays()
  screen.on('display-added', countDisplays)
  screen.on('display-removed', countDisplays)
  addin.showOrigin = () => {
    if (state.displays < 2) return {}
    const { bounds } = displayOf(state)
    const { x, y } = process.platform === 'darwin' ? bounds : screen.dipToScreenPoint(bounds)
    return { left: Math.round(x), top: Math.round(y) }
  }

  const { x, y, width } = screen.getPrimaryDisplay().workArea
  const edit = new BrowserWindow({
    x: x + 24,
    y: y + 24,
    width: Math.min(1240, width - 48),
    height: 660,
    show: false,
  })
  /** The full-screen show of one presentation, or of the active one, whenever it runs. */
  async function openShow(presentation?: number): Promise<void> {
    const show = new BrowserWindow({ frame: false, show: false, backgroundColor: '#000000' })
    await show.loadURL(`${address}/show/?presentation=${presentation ?? ''}`)
    const shown = () => state.presentations?.[Number(presentation) - 1] ?? state
    show.on('close', event => {
      if (!shown().show) return
      event.preventDefault()
      void addin.press('end-show', { presentation })
    })

    let running: OpenPresentation['show']
    /** It stays there when another display is plugged in, also one that the next show will take. */
    let displayId: number
    function follow(): void {
      const before = running
      running = shown().show
      if (running === before || show.isDestroyed()) return
      if (!running) {
        show.setSimpleFullScreen(false)
        return show.hide()
      }
      const { id, bounds } = displayOf(shown())
      displayId = id
      show.setBounds(bounds)
      // "Continue lesson" begins a running show anew.
      if (before) return
      show.show()
      // The simple kind has no animation on macOS, which would bring a hidden window back.
      show.setSimpleFullScreen(true)
    }
    addin.on('change', follow)
    screen.on(
      'display-metrics-changed',
      (_event, { id, bounds }) => running && id === displayId && show.setBounds(bounds),
    )
    addin.on('activate', () => running && shown().title === state.title && show.focus())
    follow()
  }
  let shows = 1
  await Promise.all([
    edit.loadURL(`${address}/edit/?lang=${app.getLocale()}`),
    openShow(state.presentations && shows),
  ])
  addin.on('change', () => {
    while (shows < (state.presentations?.length ?? 1)) void openShow(++shows)
  })
  edit.showInactive()
  addin.editView = () => {
    const { x, y, width, height } = edit.getBounds()
    const [start, end] = [
      { x, y },
      { x: x + width, y: y + height },
    ].map(point => screen.dipToScreenPoint(point))
    return {
      ppthwnd: edit.getNativeWindowHandle().readUInt32LE(0),
      ...{ winleft: start!.x, wintop: start!.y, winright: end!.x, winbottom: end!.y },
    }
  }
  addin.screens = () => {
    const primary = screen.getPrimaryDisplay().id
    return screen.getAllDisplays().map(({ id, bounds: { x, y, width, height } }) => {
      const { x: left, y: top } = screen.dipToScreenPoint({ x, y })
      return { primary: id === primary, bounds: { left, top, right: left + width, bottom: top + height } }
    })
  }
  addin.on('place', ({ left, top, width, height }) => {
    const { x, y } = screen.screenToDipPoint({ x: left, y: top })
    const size = screen.screenToDipPoint({ x: width, y: height })
    edit.setBounds({ x, y, width: size.x, height: size.y })
  })
  edit.on('closed', onClosed)

  if (process.platform !== 'linux') return
  x11.createClient({}, (error: Error | null | undefined, display: XDisplay) => {
    if (error) return
    const { client, screen } = display
    client.on('error', () => {}) // the window may have closed
    // GNOME lets a program raise only its own windows, unless it asks as a task bar does.
    client.InternAtom(false, '_NET_RESTACK_WINDOW', (_error, restack: number) => {
      addin.on('raise', handle => client.SendClientMessage(screen[0]!.root, handle, restack, 32, [2, 0, 0]))
    })
  })
}

export const quit = () => app.exit(0)
