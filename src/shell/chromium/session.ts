import type { Cookie, Cookies, CookiesGetFilter, Session } from 'electron'
import { runtime } from './runtime'

const browser = () => runtime().browser.session

class ShellCookies implements Partial<Cookies> {
  async get({ name, domain, url }: CookiesGetFilter = {}): Promise<Cookie[]> {
    const { cookies } = await browser().send('Storage.getCookies')
    const host = url && new URL(url).hostname
    const isFor = (site: string, cookie: Cookie) =>
      `.${site}`.endsWith(`.${(cookie.domain ?? '').replace(/^\./, '')}`)
    return cookies
      .map(({ expires, sameSite, ...cookie }): Cookie => ({
        ...cookie,
        hostOnly: !cookie.domain.startsWith('.'),
        sameSite: sameSite
          ? ({ Strict: 'strict', Lax: 'lax', None: 'no_restriction' } as const)[sameSite]
          : 'unspecified',
        ...(cookie.session ? {} : { expirationDate: expires }),
      }))
      .filter(cookie => name === undefined || cookie.name === name)
      .filter(cookie => domain === undefined || isFor(cookie.domain ?? '', { ...cookie, domain }))
      .filter(cookie => !host || isFor(host, cookie))
  }

  async remove(url: string, name: string): Promise<void> {
    const path = new URL(url).pathname
    const cookies = await this.get({ url, name })
    const gone = cookies
      .filter(cookie => path.startsWith(cookie.path ?? '/'))
      // The browser knows no "remove": a cookie goes when it has expired.
      .map(({ domain, path, secure }) => ({ name, value: '', domain, path, secure, expires: 1 }))
    if (gone.length > 0) await browser().send('Storage.setCookies', { cookies: gone })
  }

  /** Chromium writes them down when it ends. */
  async flushStore(): Promise<void> {}
}

/** Rules for requests are kept, not applied: the profile lets pages have the service's cookies already. */
class ShellWebRequest {
  readonly rules = new Map<string, unknown[]>()
  onHeadersReceived = (...rule: unknown[]) => void this.rules.set('onHeadersReceived', rule)
  onBeforeSendHeaders = (...rule: unknown[]) => void this.rules.set('onBeforeSendHeaders', rule)
}

export const session = {
  defaultSession: {
    cookies: new ShellCookies() as unknown as Cookies,
    webRequest: new ShellWebRequest(),
  } as unknown as Session,
}
