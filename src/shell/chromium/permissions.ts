import type { Session } from 'electron'
import type { DevToolsSession } from './devtools'
import { pageOrigin } from './page-server'

export type PermissionCheck = NonNullable<Parameters<Session['setPermissionCheckHandler']>[0]>

/** Electron's name for each of Chromium's permissions. */
const permissions: Record<string, Parameters<PermissionCheck>[1]> = {
  camera: 'media',
  'clipboard-read': 'clipboard-read',
  'clipboard-write': 'clipboard-sanitized-write',
  'display-capture': 'display-capture',
  geolocation: 'geolocation',
  'local-network': 'local-network',
  'loopback-network': 'loopback-network',
  microphone: 'media',
  midi: 'midi',
  notifications: 'notifications',
  'pointer-lock': 'pointerLock',
  'speaker-selection': 'speaker-selection',
  'storage-access': 'storage-access',
  'window-management': 'window-management',
}

/**
 * Without a check handler everything is granted, as in Electron. The handler is asked about the program's own
 * origin only: Chromium gives a frame what its page has and passes on with `allow`.
 */
export function applyPermissions(browser: DevToolsSession, check: PermissionCheck = () => true): void {
  const details = { isMainFrame: true, requestingUrl: `${pageOrigin}/` }
  for (const [name, permission] of Object.entries(permissions)) {
    const setting = check(null, permission, `${pageOrigin}/`, details) ? 'granted' : 'denied'
    browser.tell('Browser.setPermission', { permission: { name }, setting })
  }
}
