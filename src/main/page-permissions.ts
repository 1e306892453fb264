import { deployment } from '@/shared/deployment'
import { isMac } from '@/shared/platform'
import { isMeetingPage, serviceHosts } from '@/shared/service-constants'
import { BrowserWindow, screen, session, systemPreferences, type Session, type Streams } from '@/shell'
import { listSources } from './capture-sources'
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
    const allowed = isPermitted(permission, details.requestingUrl, externalURL)
    const media = 'mediaTypes' in details ? (details.mediaTypes ?? []) : []
    if (!allowed || !isMac() || media.length === 0) return callback(allowed)
    // After a refusal Electron itself rejects the page's call.
    void askSystemFor(media).then(() => callback(true))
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

/** On macOS nobody else asks the system, and until then a page gets a silent or dark track. */
async function askSystemFor(media: readonly ('audio' | 'video')[]): Promise<void> {
  for (const type of media) {
    const device = type === 'video' ? 'camera' : 'microphone'
    await systemPreferences.askForMediaAccess(device).catch(error => console.error(`No ${device}:`, error))
  }
}

/** The screen that holds the window. To capture another source, a page passes its id to `getUserMedia`. */
async function screenOf(win: BrowserWindow, withAudio: boolean): Promise<Streams | null> {
  const { id } = screen.getDisplayMatching(win.getBounds())
  const screens = await listSources({
    types: ['screen'],
    thumbnailSize: { width: 0, height: 0 },
  })
  const video = screens.find(source => source.display_id === String(id)) ?? screens[0]
  if (!video) return null
  return withAudio ? { video, audio: 'loopback' } : { video }
}
