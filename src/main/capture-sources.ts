import { isMac } from '@/shared/platform'
import { BrowserWindow, desktopCapturer, screen } from '@/shell'
import { lumo } from './lumo'

/** Without its last part, which differs between a source and the window itself. */
const windowOf = (sourceId: string) => sourceId.split(':', 2).join(':')

/** Screens and windows to capture, without what floats around the main window. Each screen has its display's id. */
export async function listSources(options: Parameters<typeof desktopCapturer.getSources>[0]) {
  const fixedWindows = isMac() ? BrowserWindow.getAllWindows().filter(win => !win.isResizable()) : []
  const sources = await desktopCapturer.getSources(options)
  // On macOS the listing can make every window resizable.
  for (const win of fixedWindows) if (!win.isDestroyed()) win.setResizable(false)

  // Electron leaves the ids out on Windows when it can't capture through DirectX. The order is that of the displays.
  const screens = sources.filter(({ id }) => id.startsWith('screen:'))
  const displays = screen.getAllDisplays()
  if (screens.length === displays.length && screens.every(({ display_id }) => !display_id))
    screens.forEach((source, index) => (source.display_id = String(displays[index]!.id)))

  const floating = BrowserWindow.getAllWindows().filter(win => win !== lumo.main.win)
  const left = floating.map(win => windowOf(win.getMediaSourceId()))
  return sources.filter(({ id }) => !left.includes(windowOf(id)))
}
