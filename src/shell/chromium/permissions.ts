import type { DevToolsSession } from './devtools'

const permissions = [
  'camera',
  'clipboard-read',
  'clipboard-write',
  'display-capture',
  'geolocation',
  'local-network',
  'loopback-network',
  'microphone',
  'midi',
  'notifications',
  'pointer-lock',
  'speaker-selection',
  'storage-access',
  'window-management',
]

/** Pages may do everything, as in Electron, where nobody is asked either. */
export function grantPermissions(browser: DevToolsSession): void {
  for (const name of permissions) {
    browser.tell('Browser.setPermission', { permission: { name }, setting: 'granted' })
  }
}
