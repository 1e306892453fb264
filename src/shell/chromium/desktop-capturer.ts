import type {
  DesktopCapturer,
  DesktopCapturerSource,
  Display,
  Rectangle,
  Size,
  SourcesOptions,
  Streams,
} from 'electron'
import { once } from 'node:events'
import { setTimeout as wait } from 'node:timers/promises'
import { crc32 } from 'node:zlib'
import { ShellBrowserWindow } from './browser-window'
import { scaled, type Desktop } from './desktop'
import { isWayland, takeScreenshot } from './desktop-portal'
import { shellEvents } from './events'
import type { ChosenSource, SourcePicture } from './screen-capture'
import { ipcMain } from './ipc-main'
import { cutOut, encodePng, fitInto, ShellImage, type Pixels } from './native-image'
import { captureChannel } from './page-script'
import { endStream, newestStream } from './pipewire'
import { runtime } from './runtime'
import { screen } from './screen'
import { session } from './session'
import { screenCapture } from './system'
import { drawPointer, windowPicture } from './window-picture'
import { loweringDelay } from './x11-frame'

/** In milliseconds: how long the first picture may take after the user's answer, usually and on a busy computer. */
const [usualPictureTime, maxPictureTime] = [1000, 10_000]

/** A display's bounds in device pixels, which is what screenshots and recordings use. */
const pixelBounds = ({ bounds }: Display): Rectangle => runtime().desktop?.inPixels(bounds) ?? bounds

async function screenPicture(desktop: Desktop, display: Display): Promise<Pixels> {
  const area = pixelBounds(display)
  if (!isWayland()) return desktop.pixelsOf(area)
  const [picture, whole] = await Promise.all([takeScreenshot(), desktop.boundsOf(desktop.root)])
  return cutOut(picture, scaled(area, picture.width / whole.width))
}

async function thumbnailOf(
  picture: (desktop: Desktop) => Promise<Pixels | undefined>,
  limits: Size,
): Promise<ShellImage> {
  if (limits.width === 0 || limits.height === 0) return new ShellImage()
  const { desktop } = runtime()
  if (desktop) {
    const pixels = await picture(desktop).catch(() => undefined)
    return pixels?.width ? encodePng(pixels, fitInto(pixels, limits)) : new ShellImage()
  }
  // Without a display, the topmost window substitutes for the screen.
  const front = ShellBrowserWindow.getAllWindows().findLast(win => win.isVisible())
  return front ? front.webContents.capturePage() : new ShellImage()
}

async function getSources({ types, thumbnailSize }: SourcesOptions): Promise<DesktopCapturerSource[]> {
  if (screenCapture() === 'refused') throw new Error('Failed to get sources.')
  const limits = thumbnailSize ?? { width: 150, height: 150 }
  const describe = async (
    id: string,
    name: string,
    picture: Parameters<typeof thumbnailOf>[0],
    displayId = '',
  ) =>
    ({
      id,
      name,
      thumbnail: await thumbnailOf(picture, limits),
      display_id: displayId,
      appIcon: null,
    }) as unknown as DesktopCapturerSource

  const displays = types.includes('screen') ? screen.getAllDisplays() : []
  const screens = displays.map((display, index) => {
    const name = displays.length > 1 ? `Screen ${index + 1}` : 'Entire screen'
    const displayId = screenCapture() === 'unnamed' ? '' : `${display.id}`
    // On Wayland each picture flashes the screen, and the user has to allow it: a list does without.
    const isWorthIt = !isWayland() || limits.width >= display.bounds.width
    const picture = async (desktop: Desktop) => (isWorthIt ? screenPicture(desktop, display) : undefined)
    return describe(`screen:${display.id}:0`, name, picture, displayId)
  })
  const windows = types.includes('window') ? await listWindows() : []
  return Promise.all([
    ...screens,
    ...windows.map(({ wid, title }) =>
      describe(`window:${wid}:0`, title, desktop => windowPicture(desktop, wid)),
    ),
  ])
}

async function listWindows(): Promise<{ wid: number; title: string }[]> {
  const { desktop } = runtime()
  if (desktop) return desktop.windows()
  return ShellBrowserWindow.getAllWindows()
    .filter(win => win.isVisible())
    .map(win => ({ wid: win.getNativeWindowHandle().readUInt32LE(), title: win.getTitle() }))
}

function displayOf(source: string): Display {
  // Electron also captures without a source id.
  if (!source) return screen.getPrimaryDisplay()
  const display = screen.getAllDisplays().find(({ id }) => source.startsWith(`screen:${id}:`))
  if (!display) throw new Error(`There is no source ${source}`)
  return display
}

ipcMain.handle(`${captureChannel}/prepare`, async (event, source: string, isStill: boolean) => {
  const { desktop } = runtime()
  const isWindow = source.startsWith('window:')
  // The whole screen would show what is on the displays that are left.
  if (!isWindow) displayOf(source)
  const isPart = isWindow || (!isWayland() && screen.getAllDisplays().length > 1)
  if (desktop && (isStill || isPart)) return 'pictures'
  desktop?.newWindows.hideCapturePrompts()
  // Chromium requires a user gesture for capture; Electron does not.
  await event.sender.executeJavaScript('0', true)
  if (!desktop || !isWayland()) return 'capture'
  const wereOnTop = ShellBrowserWindow.mayBeOnTop
  ShellBrowserWindow.allowOnTop(false)
  event.sender.off('destroyed', endAsking).once('destroyed', endAsking)
  event.sender.off('did-navigate', endAsking).once('did-navigate', endAsking)
  if (wereOnTop) await wait(2 * loweringDelay) // until they have left the top
  return 'capture-asking'
})

const endAsking = () => ShellBrowserWindow.allowOnTop(true)
ipcMain.handle(`${captureChannel}/answered`, endAsking)

ipcMain.handle(`${captureChannel}/covered`, async () => {
  const desktop = runtime().desktop!
  const { pressedAt } = desktop
  do await once(shellEvents, 'active-window-changed')
  while (!(await desktop.numbers(desktop.root, '_NET_ACTIVE_WINDOW'))[0])
  await wait(usualPictureTime)
  // The X server hears only of clicks on its own windows, so the last one was probably the answer.
  if (desktop.pressedAt === pressedAt) await wait(maxPictureTime - usualPictureTime)
})

ipcMain.handle(`${captureChannel}/stream`, newestStream)
ipcMain.handle(`${captureChannel}/endStream`, (_event, stream: number) => endStream(stream))

ipcMain.handle(
  `${captureChannel}/picture`,
  async (_event, source: string, isStill: boolean, known: number): Promise<SourcePicture | undefined> => {
    const picture = await readPicture(source, isStill, known)
    const version = picture ? crc32(picture.data) : known
    if (!picture || version === known) return undefined
    const { data, width, height } = picture
    return { address: runtime().server.offer(data), width, height, version }
  },
)

async function readPicture(source: string, isStill: boolean, known: number): Promise<Pixels | undefined> {
  const desktop = runtime().desktop!
  if (source.startsWith('window:')) return windowPicture(desktop, Number(source.split(':')[1]))
  // Each one flashes a Wayland screen.
  if (isWayland() && known) return undefined
  const display = displayOf(source)
  const reading = screenPicture(desktop, display)
  const picture = await (known ? reading.catch(() => undefined) : reading)
  // A display that is only loose for a moment stays listed, and can't be read meanwhile.
  if (!picture || (known && !picture.width)) return undefined
  if (!isStill) await drawPointer(desktop, picture, pixelBounds(display))
  return picture
}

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
