import type {
  DesktopCapturer,
  DesktopCapturerSource,
  Display,
  Rectangle,
  Size,
  SourcesOptions,
  Streams,
} from 'electron'
import { ShellBrowserWindow } from './browser-window'
import { scaled } from './desktop'
import type { ChosenSource, CaptureArea } from './screen-capture'
import { ipcMain } from './ipc-main'
import { encodePng, fitInto, ShellImage } from './native-image'
import { captureChannel } from './page-script'
import { runtime } from './runtime'
import { screen } from './screen'
import { session } from './session'
import { screenCapture } from './system'

/** A display's bounds in device pixels, which is what screenshots and recordings use. */
const pixelBounds = ({ bounds }: Display): Rectangle => runtime().desktop?.inPixels(bounds) ?? bounds

async function thumbnailOf(area: Rectangle, limits: Size): Promise<ShellImage> {
  if (limits.width === 0 || limits.height === 0) return new ShellImage()
  const { desktop } = runtime()
  if (desktop) {
    const pixels = await desktop.pixelsOf(area)
    return pixels.width > 0 ? encodePng(pixels, fitInto(pixels, limits)) : new ShellImage()
  }
  // Without a display, the topmost window substitutes for the screen.
  const front = ShellBrowserWindow.getAllWindows().findLast(win => win.isVisible())
  return front ? front.webContents.capturePage() : new ShellImage()
}

async function getSources({ types, thumbnailSize }: SourcesOptions): Promise<DesktopCapturerSource[]> {
  if (screenCapture() === 'refused') throw new Error('Failed to get sources.')
  const limits = thumbnailSize ?? { width: 150, height: 150 }
  const describe = async (id: string, name: string, area: Rectangle, displayId = '') =>
    ({
      id,
      name,
      thumbnail: await thumbnailOf(area, limits),
      display_id: displayId,
      appIcon: null,
    }) as unknown as DesktopCapturerSource

  const displays = types.includes('screen') ? screen.getAllDisplays() : []
  const screens = displays.map((display, index) => {
    const name = displays.length > 1 ? `Screen ${index + 1}` : 'Entire screen'
    const displayId = screenCapture() === 'unnamed' ? '' : `${display.id}`
    return describe(`screen:${display.id}:0`, name, pixelBounds(display), displayId)
  })
  const windows = types.includes('window') ? await listWindows() : []
  return Promise.all([
    ...screens,
    ...windows.map(({ wid, title, bounds }) => describe(`window:${wid}:0`, title, bounds)),
  ])
}

async function listWindows(): Promise<{ wid: number; title: string; bounds: Rectangle }[]> {
  const { desktop } = runtime()
  if (desktop) return desktop.windows()
  return ShellBrowserWindow.getAllWindows()
    .filter(win => win.isVisible())
    .map(win => ({
      wid: win.getNativeWindowHandle().readUInt32LE(),
      title: win.getTitle(),
      bounds: win.getBounds(),
    }))
}

/** Where a source is on the screen, for a page that captures it. */
async function locate(source: string): Promise<CaptureArea> {
  const { desktop } = runtime()
  const [kind, id] = source.split(':')
  if (!desktop) return { ...screen.getPrimaryDisplay().bounds, screen: screen.getPrimaryDisplay().size }
  // Electron also captures without a source id, as pages do that want only the computer's sound.
  const display = source
    ? screen.getAllDisplays().find(each => String(each.id) === id)
    : screen.getPrimaryDisplay()
  const area = kind === 'window' ? await desktop.boundsOf(Number(id)) : display && pixelBounds(display)
  if (!area) throw new Error(`There is no source ${source}`)
  // Where there are several monitors, Chromium asks the user for one and captures only that.
  const hasSeveral = (await desktop.displays()).length > 1
  const captured = hasSeveral
    ? pixelBounds(screen.getDisplayMatching(scaled(area, 1 / desktop.scale)))
    : await desktop.boundsOf(desktop.root)
  return { ...area, x: area.x - captured.x, y: area.y - captured.y, screen: captured }
}

ipcMain.handle(captureChannel, async (event, source: string) => {
  const area = await locate(source)
  runtime().desktop?.newWindows.hideCapturePrompts()
  // Chromium requires a user gesture for capture; Electron does not.
  await event.sender.executeJavaScript('0', true)
  return area
})

/** As in Electron, `getDisplayMedia` works only where the session has a handler for it. */
ipcMain.handle(
  `${captureChannel}/choose`,
  async ({ senderFrame: frame }, audioRequested: boolean): Promise<ChosenSource> => {
    const handler = session.defaultSession.displayMediaHandler
    if (!handler) return { error: 'NotSupportedError' }
    const securityOrigin = `${frame?.origin}/`
    const request = { frame, securityOrigin, videoRequested: true, audioRequested, userGesture: true }
    const streams = await new Promise<Streams | null>(resolve => handler(request, resolve))
    if (!streams?.video || !('id' in streams.video)) return { error: 'NotAllowedError' }
    return { id: streams.video.id, withAudio: streams.audio !== undefined }
  },
)

export const desktopCapturer: DesktopCapturer = { getSources }
