import { runtime } from './runtime'
import { session } from './session'
import type { ShellWebContents } from './web-contents'

/** Chromium's permissions by Electron's names. */
const permissions: Record<string, string> = {
  camera: 'media',
  microphone: 'media',
  'display-capture': 'display-capture',
  'clipboard-read': 'clipboard-read',
  'clipboard-write': 'clipboard-sanitized-write',
  geolocation: 'geolocation',
  midi: 'midi',
  notifications: 'notifications',
  'pointer-lock': 'pointerLock',
  'speaker-selection': 'speaker-selection',
  'storage-access': 'storage-access',
  'window-management': 'window-management',
  // A page may talk to programs on this machine; Electron knows no question for that.
  'local-network': 'unknown',
  'loopback-network': 'unknown',
}

const settled = new WeakMap<object, Set<string>>()

/**
 * Electron asks the client's handler when a page wants something, and allows everything when there is none.
 * DevTools can only settle it ahead: so each origin's permissions are asked for when its first page appears.
 */
export function settlePermissions(contents: ShellWebContents, url: string): void {
  const origin = URL.canParse(url) ? new URL(url).origin : 'null'
  const handler = session.defaultSession.askPermission
  const known = settled.get(handler ?? session) ?? new Set()
  if (origin === 'null' || known.has(origin)) return
  settled.set(handler ?? session, known.add(origin))

  for (const [name, electronName] of Object.entries(permissions)) {
    const settle = (granted: boolean) =>
      runtime().browser.session.tell('Browser.setPermission', {
        permission: { name },
        setting: granted ? 'granted' : 'denied',
        origin,
      })
    if (!handler) {
      settle(true)
      continue
    }
    const mediaTypes = name === 'camera' ? ['video'] : name === 'microphone' ? ['audio'] : undefined
    const details = { isMainFrame: true, requestingUrl: url, mediaTypes }
    handler(contents as never, electronName as never, settle, details as never)
  }
}
