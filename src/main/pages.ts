import { platformProfile } from '@/shared/platform'
import {
  answerPages,
  app,
  pageOrigin,
  programAddress,
  servePages,
  shell,
  type BrowserWindow,
  type WebContents,
  type WebPreferences,
} from '@/shell'
import { join } from 'node:path'
import { fetchForeignPicture } from './foreign-pictures'

/** A folder of src/renderer with an index.html. */
export type PageName =
  | 'teacher'
  | 'assistant'
  | 'lecture-assistant'
  | 'instruction'
  | 'director'
  | 'exerciselib'
  | 'screenshot'
  | 'loading'

type Query = Record<string, string | number | boolean>

export interface PageAddress {
  page: PageName
  /** Without one the page picks its own. */
  route?: string
  query?: Query
}

const pagesFolder = 'out/renderer/'

/** Call it before the app is ready. */
export function serveOwnPages(): void {
  servePages(pagesFolder)
  answerPages('foreign-picture', fetchForeignPicture)
}

/** Pages are sandboxed: they reach the system through channels only. */
export function webPreferences(): WebPreferences {
  return {
    preload: join(app.getAppPath(), 'out/preload/preload.cjs'),
    sandbox: true,
    contextIsolation: true,
    nodeIntegration: false,
    // In a sandboxed page this only runs the preload in frames too, for the embedded pages' bridge script.
    nodeIntegrationInSubFrames: true,
    webSecurity: true,
    // There is no menu to correct a word with.
    spellcheck: false,
    additionalArguments: [`--platform=${platformProfile()}`],
  }
}

/** Loads a page of the client. The query follows the route, where the page's router expects it. */
export async function loadPage(win: BrowserWindow, { page, route, query = {} }: PageAddress): Promise<void> {
  const search = queryText(query)
  const suffix = (route === undefined ? '' : `#${route}`) + (search && `?${search}`)
  try {
    await win.loadURL(programAddress(`${pagesFolder}${page}/index.html`) + suffix)
  } catch (error) {
    // Closing a window while it loads is not an error.
    if (!win.isDestroyed()) console.error(`Loading page ${page} failed:`, error)
  }
}

export function queryText(query: Query): string {
  return Object.entries(query)
    .map(([key, value]) => `${encodeURIComponent(key)}=${encodeURIComponent(value)}`)
    .join('&')
}

export const isOwnPage = (address: string): boolean => address.startsWith(programAddress(pagesFolder))

/** Takes a URL, or an origin with or without its final slash. */
export const isOwnOrigin = (url: string): boolean => `${url}/`.startsWith(`${pageOrigin}/`)

/** The longest time between the two clicks, in milliseconds. */
export const doubleClickTime = 500
let opened = { page: '', at: 0 }

/** Some users double-click links. Those that sign the user in differ in their one-time token. */
function isOpenedTwice({ href }: URL): boolean {
  const page = href.replace(/\bcrypt=[^&]*/, '')
  const isRepeated = page === opened.page && Date.now() - opened.at < doubleClickTime
  opened = { page, at: Date.now() }
  return isRepeated
}

const maxWindowsPerMinute = 10
let windowTimes: number[] = []

/** Electron lets embedded pages open windows without a click, so a script could fill the screen with them. */
function mayOpenWindow(): boolean {
  const now = Date.now()
  windowTimes = [...windowTimes.filter(time => now - time < 60_000), now].slice(-maxWindowsPerMinute - 1)
  return windowTimes.length <= maxWindowsPerMinute
}

/** Opens an address in the system's browser. Only web addresses: others could start any program. */
export async function openInBrowser(address: string): Promise<void> {
  const url = URL.canParse(address) ? new URL(address) : undefined
  if (url?.protocol !== 'https:' && url?.protocol !== 'http:') {
    console.error('Not a web address, so it is not opened:', url?.protocol)
    return
  }
  if (!isOpenedTwice(url)) await shell.openExternal(readableAddress(url))
}

/**
 * In a checkout the service's hosts may resolve for this client only. `npm start` then names a gateway
 * through which a browser reaches them.
 */
function readableAddress({ href, hostname, pathname, search, hash }: URL): string {
  const gateway = app.isPackaged ? undefined : process.env['LUMORA_LINK_GATEWAY']
  return gateway && hostname.endsWith('.example') ? `${gateway}${hostname}${pathname}${search}${hash}` : href
}

/** Blocks navigation away from our pages, and opens such links in the system's browser. */
export function keepOnOwnPages(contents: WebContents): void {
  contents.on('will-navigate', event => {
    if (isOwnPage(event.url)) return
    event.preventDefault()
    void openInBrowser(event.url)
  })
  contents.setWindowOpenHandler(({ url }) => {
    if (mayOpenWindow()) void openInBrowser(url)
    else console.error('Too many windows, so one is not opened:', URL.parse(url)?.host)
    return { action: 'deny' }
  })
  contents.on('will-attach-webview', event => event.preventDefault())
}
