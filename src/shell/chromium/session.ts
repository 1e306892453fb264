import { ShellCookies } from './cookies'
import { Emitter } from './events'
import { webRequest } from './web-request'

/** The browser has one profile, and so there is one session. */
class ShellSession extends Emitter {
  readonly cookies = new ShellCookies()
  readonly webRequest = webRequest
}

export const session = { defaultSession: new ShellSession() }
