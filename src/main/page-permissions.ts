import { deployment } from '@/shared/deployment'
import { platformProfile } from '@/shared/platform'
import { isMeetingPage, serviceHosts } from '@/shared/service-constants'
import { BrowserWindow, desktopCapturer, screen, session, type Session, type Streams } from '@/shell'
import { isOwnOrigin } from './pages'

type Permission = Parameters<NonNullable<Parameters<Session['setPermissionCheckHandler']>[0]>>[1]

const anyPage: Permission[] = ['fullscreen', 'clipboard-sanitized-write']
/** Embedded pages of the service need their cookies, and a school may run the service on its own network. */
const servicePages: Permission[] = [
  ...anyPage,
  'clipboard-read',
  'storage-access',
  'local-network',
  'local-network-access',
  'loopback-network',
]
const ownPages: Permission[] = [
  ...servicePages,
  'media',
  'display-capture',
  'speaker-selection',
  'screen-wake-lock',
  'fileSystem',
]

/** Whether the page at this URL or origin gets the permission. `externalURL` is what it wants another program to open. */
export function isPermitted(permission: Permission, url: string, externalURL = ''): boolean {
  if (permission === 'openExternal')
    return (
      externalURL.startsWith(deployment.tencentMeeting.scheme) && (isOwnOrigin(url) || isMeetingPage(url))
    )
  if (isOwnOrigin(url)) return ownPages.includes(permission)
  if (!URL.canParse(url)) return false
  const { protocol, host } = new URL(url)
  const isService = protocol === 'https:' && [...serviceHosts, deployment.wpsDocumentHost].includes(host)
  return (isService ? servicePages : anyPage).includes(permission)
}

/** Without these handlers Electron grants every page whatever it asks for, and `getDisplayMedia` fails. */
export function limitPermissions(): void {
  const { defaultSession } = session
  defaultSession.setPermissionCheckHandler((_contents, permission, origin) => isPermitted(permission, origin))
  defaultSession.setPermissionRequestHandler((_contents, permission, callback, details) => {
    const externalURL = 'externalURL' in details ? details.externalURL : undefined
    callback(isPermitted(permission, details.requestingUrl, externalURL))
  })
  defaultSession.setDisplayMediaRequestHandler(({ securityOrigin, frame, audioRequested }, callback) => {
    const win = BrowserWindow.getAllWindows().find(each => each.webContents.mainFrame === frame)
    if (!win || !isPermitted('display-capture', securityOrigin)) return callback(null)
    screenOf(win, audioRequested).then(callback, error => {
      console.error('No screen to capture:', error)
      callback(null)
    })
  })
}

/** The screen that holds the window. To capture another source, a page passes its id to `getUserMedia`. */
async function screenOf(win: BrowserWindow, withAudio: boolean): Promise<Streams | null> {
  const { id } = screen.getDisplayMatching(win.getBounds())
  const screens = await desktopCapturer.getSources({
    types: ['screen'],
    thumbnailSize: { width: 0, height: 0 },
  })
  const video = screens.find(source => source.display_id === String(id)) ?? screens[0]
  if (!video) return null
  // Electron can't capture the system's audio on macOS.
  return withAudio && platformProfile() === 'win32' ? { video, audio: 'loopback' } : { video }
}
