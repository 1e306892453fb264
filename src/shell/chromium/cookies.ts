/*
 * Reads, writes and deletes the browser's cookies through DevTools commands, translating between
 * Electron's cookie shape and that of DevTools. `get` fetches all cookies and does the filtering
 * here, and `remove` builds on it to find what it has to overwrite. `readSetCookie` works on text
 * alone: it turns a header into the same parameter type that `set` sends, without touching the
 * browser.
 */
import type { Cookie, Cookies, CookiesGetFilter, CookiesSetDetails } from 'electron'
import type { Protocol } from 'devtools-protocol'
import type { EventEmitter } from 'node:events'
import { Emitter } from './events'
import { runtime } from './runtime'

const sameSites = { no_restriction: 'None', lax: 'Lax', strict: 'Strict' } as const

export class ShellCookies extends Emitter implements Partial<Omit<Cookies, keyof EventEmitter>> {
  async get(filter: CookiesGetFilter = {}): Promise<Cookie[]> {
    const { cookies } = await runtime().browser.session.send('Storage.getCookies')
    return cookies.map(describe).filter(cookie => fits(cookie, filter))
  }

  async set({
    expirationDate,
    sameSite = 'unspecified',
    value = '',
    name = '',
    ...rest
  }: CookiesSetDetails): Promise<void> {
    // Without `expirationDate`, `expires` stays undefined, which makes a session cookie.
    const cookie: Protocol.Network.CookieParam = { name, value, ...rest, expires: expirationDate }
    if (sameSite !== 'unspecified') cookie.sameSite = sameSites[sameSite]
    await runtime().browser.session.send('Storage.setCookies', { cookies: [cookie] })
  }

  async remove(url: string, name: string): Promise<void> {
    // One name can exist under several paths and domains that fit the URL, so there may be more
    // than one to overwrite.
    const found = await this.get({ url, name })
    // Overwriting a cookie with an expired one deletes it.
    const cookies = found.map(({ domain, path, secure }) => ({
      url,
      name,
      value: '',
      domain,
      path,
      secure,
      expires: 1,
    }))
    if (cookies.length > 0) await runtime().browser.session.send('Storage.setCookies', { cookies })
  }

  /** DevTools has no command for it, but Chromium writes its cookie file after any deletion, even of nothing. */
  async flushStore(): Promise<void> {
    const page = await runtime().browser.hiddenPage
    await page.send('Storage.clearDataForOrigin', { origin: 'http://flush.invalid', storageTypes: 'cookies' })
  }
}

function describe(cookie: Protocol.Network.Cookie): Cookie {
  const { name, value, domain, path, secure, httpOnly, session, expires, sameSite } = cookie
  return {
    ...{ name, value, domain, path, secure, httpOnly, session },
    hostOnly: !domain.startsWith('.'),
    sameSite:
      sameSite === 'None'
        ? 'no_restriction'
        : sameSite === 'Lax'
          ? 'lax'
          : sameSite === 'Strict'
            ? 'strict'
            : 'unspecified',
    ...(!session && { expirationDate: expires }),
  }
}

/**
 * The added dot keeps to whole labels: `a.example.com` is within `example.com`, `myexample.com` is
 * not.
 */
const within = (host: string, domain: string): boolean => host === domain || host.endsWith(`.${domain}`)
const bare = (domain: string): string => domain.replace(/^\./, '')

function fits(cookie: Cookie, filter: CookiesGetFilter): boolean {
  const domain = cookie.domain ?? ''
  if (filter.url !== undefined) {
    const { hostname, pathname, protocol } = new URL(filter.url)
    const sameHost = cookie.hostOnly ? hostname === domain : within(hostname, bare(domain))
    if (!sameHost || !pathname.startsWith(cookie.path ?? '/')) return false
    if (cookie.secure && protocol !== 'https:') return false
  }
  if (filter.domain !== undefined && !within(bare(domain), bare(filter.domain))) return false
  const exact = ['name', 'path', 'secure', 'session', 'httpOnly'] as const
  // A key left out accepts any cookie, but `false` is a condition: `secure: false` drops secure
  // cookies.
  return exact.every(key => filter[key] === undefined || filter[key] === cookie[key])
}

/** Parses a `Set-Cookie` header into a DevTools cookie. */
export function readSetCookie(header: string, url: string): Protocol.Network.CookieParam | undefined {
  const [pair = '', ...attributes] = header.split(';').map(part => part.trim())
  // The first equals sign splits, as a value may contain more: `a=b=c` gives the name `a` and the
  // value `b=c`.
  const equals = pair.indexOf('=')
  if (equals < 0) return undefined
  const cookie: Protocol.Network.CookieParam = {
    name: pair.slice(0, equals),
    value: pair.slice(equals + 1),
    url,
  }
  let maxAge: number | undefined
  for (const attribute of attributes) {
    const [, key = '', value = ''] = /^([^=]*)=?(.*)$/.exec(attribute) ?? []
    switch (key.trim().toLowerCase()) {
      case 'domain':
        cookie.domain = value
        break
      case 'path':
        cookie.path = value
        break
      case 'secure':
        cookie.secure = true
        break
      case 'httponly':
        cookie.httpOnly = true
        break
      case 'expires':
        // In seconds, from milliseconds. A date in 1970 or before can't go below 1, which is still
        // long past.
        cookie.expires = Math.max(Date.parse(value) / 1000, 1)
        break
      case 'max-age':
        maxAge = Number(value)
        break
      case 'samesite':
        // `None` goes through `none` and `no_restriction` back to `None`; an unknown value gives
        // undefined.
        cookie.sameSite =
          sameSites[value.toLowerCase().replace('none', 'no_restriction') as keyof typeof sameSites]
    }
  }
  // Comes after the loop so that `Max-Age` wins over `Expires` in whichever order they stand. 60
  // expires a minute from now; 0 or less becomes 1, long past.
  if (maxAge !== undefined) cookie.expires = maxAge > 0 ? Date.now() / 1000 + maxAge : 1
  return cookie
}
