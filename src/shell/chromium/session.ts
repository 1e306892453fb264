import type { Session } from 'electron'
import { ShellCookies } from './cookies'
import { Emitter } from './events'
import { applyPermissions, type PermissionCheck } from './permissions'
import { runtime } from './runtime'
import { webRequest } from './web-request'

/** The browser has one profile, and so there is one session. */
class ShellSession extends Emitter {
  readonly cookies = new ShellCookies()
  readonly webRequest = webRequest
  displayMediaHandler: Parameters<Session['setDisplayMediaRequestHandler']>[0] = null

  setPermissionCheckHandler(check: PermissionCheck | null): void {
    applyPermissions(runtime().browser.session, check ?? undefined)
  }

  /** Every permission is settled beforehand by the check handler, so Chromium never has to ask. */
  setPermissionRequestHandler(): void {}

  setDisplayMediaRequestHandler(handler: ShellSession['displayMediaHandler']): void {
    this.displayMediaHandler = handler
  }
}

export const session = { defaultSession: new ShellSession() }
