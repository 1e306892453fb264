import type { LoadFileOptions, WebContents } from 'electron'
import type { EventEmitter } from 'node:events'
import { relative, resolve, sep } from 'node:path'
import type { DevToolsSession } from './devtools'
import { Emitter, preventable } from './events'
import { blankPage, pageOrigin, servedFolder } from './page-server'
import { programFolder } from './paths'

const withoutHash = (address = '') => address.replace(/#.*/, '')

/** A window's current URL and its navigations. */
export abstract class PageLoading
  extends Emitter
  implements Partial<Omit<WebContents, keyof EventEmitter | 'session' | 'capturePage'>>
{
  protected url = ''
  protected loading = false
  /** True from the start of a navigation until it commits. */
  protected leaving = false
  private page?: DevToolsSession
  /** Requested before the window existed. */
  private waitingUrl?: string
  /** The URL that the main process requested. It does not trigger 'will-navigate'. */
  private ownNavigation?: string

  loadURL(url: string): Promise<void> {
    const loaded = this.untilLoaded(url)
    loaded.catch(() => {}) // callers that don't await it listen to 'did-fail-load'
    this.loading = true
    if (this.page) this.navigate(url)
    else this.waitingUrl = url
    return loaded
  }

  /** A window that closes meanwhile counts as a failure, as in Electron. */
  private untilLoaded(asked: string): Promise<void> {
    return new Promise((done, failed) => {
      const settle = () => {
        this.off('did-finish-load', finish).off('did-fail-load', fail).off('destroyed', close)
      }
      const finish = () => {
        settle()
        done()
      }
      const fail = (_event: unknown, errno: number, code: string, url: string) => {
        settle()
        failed(Object.assign(new Error(`${code} (${errno}) loading '${url}'`), { code, errno, url }))
      }
      const close = () => fail({}, -2, 'ERR_FAILED', asked)
      this.on('did-finish-load', finish).on('did-fail-load', fail).on('destroyed', close)
    })
  }

  /** A file of the program, as a page of the program's own origin. */
  loadFile(file: string, { hash, search, query }: LoadFileOptions = {}): Promise<void> {
    if (servedFolder) throw new Error('In Electron this would be a file:// page; load its programAddress')
    const path = relative(programFolder(), resolve(programFolder(), file))
    if (path.startsWith('..')) throw new Error(`${file} does not belong to the program`)
    const url = new URL(path.split(sep).map(encodeURIComponent).join('/'), `${pageOrigin}/`)
    url.search = search ?? new URLSearchParams(query as Record<string, string>).toString()
    url.hash = hash ?? ''
    return this.loadURL(url.href)
  }

  /** The initial URL of a window that is about to open. */
  addressToOpen(): string | undefined {
    const url = this.waitingUrl
    this.waitingUrl = undefined
    if (url) this.ownNavigation = url
    return url
  }

  getURL(): string {
    return this.isOpen() ? this.url : ''
  }

  reload(): void {
    this.ownNavigation = this.url
    this.page?.tell('Page.reload')
  }

  private navigate(url: string): void {
    this.ownNavigation = url
    this.page!.send('Page.navigate', { url }).then(
      ({ errorText }) => errorText && this.reportFailure(errorText, url),
      () => {}, // closed meanwhile
    )
  }

  private reportFailure(errorText: string, url: string): void {
    this.loading = false
    const errno = errorText === 'net::ERR_ABORTED' ? -3 : -2
    this.emit('did-fail-load', {}, errno, errorText.replace(/^net::/, ''), url, true)
  }

  /** False while there is only the shell's own blank page. */
  protected isOpen(): boolean {
    return this.url !== '' && !this.url.startsWith(blankPage) && !this.url.startsWith('chrome-extension:')
  }

  protected mayNavigate(url: string): boolean {
    if (withoutHash(url) === withoutHash(this.ownNavigation)) return true
    const event = preventable({ url, isMainFrame: true, isSameDocument: false })
    this.emit('will-navigate', event, url)
    return !event.defaultPrevented
  }

  /** Resets the state for a new document. */
  protected abstract onNewDocument(): void

  protected follow(page: DevToolsSession, mainFrameId: string, isAppWindow: boolean): void {
    page.on('Page.frameStartedNavigating', ({ frameId, navigationType }) => {
      if (frameId !== mainFrameId || navigationType.startsWith('sameDocument')) return
      this.leaving = this.loading = true
    })
    page.on('Page.frameNavigated', ({ frame }) => {
      if (frame.parentId) return
      this.url = frame.url + (frame.urlFragment ?? '')
      this.leaving = false
      this.onNewDocument()
      if (frame.unreachableUrl) this.reportFailure('ERR_FAILED', frame.unreachableUrl)
      else this.emit('did-navigate', {}, this.url, 200, 'OK')
    })
    page.on('Page.navigatedWithinDocument', ({ frameId, url }) => {
      if (frameId !== mainFrameId) return
      this.url = url
      this.emit('did-navigate-in-page', {}, url, true, 0, 0)
    })
    page.on('Page.domContentEventFired', () => this.isOpen() && this.emit('dom-ready', {}))
    page.on('Page.loadEventFired', () => {
      if (!this.isOpen()) return
      this.loading = false
      this.emit('did-finish-load', {})
    })
    // Also after a page that was refused or could not be reached.
    page.on('Page.frameStoppedLoading', ({ frameId }) => {
      if (frameId !== mainFrameId || !this.isOpen()) return
      this.leaving = this.loading = false
      this.emit('did-stop-loading', {})
    })
    page.on('Page.lifecycleEvent', ({ name }) => {
      if (name === 'firstPaint' && this.isOpen()) this.emit('first-paint')
    })
    page.tell('Page.enable')
    page.tell('Page.setLifecycleEventsEnabled', { enabled: true })
    if (!isAppWindow) return this.startLoading(page)
    this.followAppWindow(page, mainFrameId)
    // Without a round trip first, the change of process sometimes loses the page's events.
    page.send('Runtime.evaluate', { expression: '0' }).then(
      () => this.startLoading(page),
      () => {}, // closed meanwhile
    )
  }

  private startLoading(page: DevToolsSession): void {
    this.page = page
    // Requested while the window was opening another URL.
    const url = this.addressToOpen()
    if (url) this.navigate(url)
  }

  /** Chromium ignores the navigations that a page in an app window starts, so the shell carries them out. */
  private followAppWindow(page: DevToolsSession, mainFrameId: string): void {
    page.on('Page.frameRequestedNavigation', ({ frameId, disposition, reason, url }) => {
      if (frameId !== mainFrameId || disposition !== 'currentTab') return
      if (reason === 'reload') return this.reload()
      const onlyHash = url.includes('#') && withoutHash(url) === withoutHash(this.url)
      if (!onlyHash && this.mayNavigate(url)) this.navigate(url)
    })
    // The app's empty document must not be reachable by `history.back()`.
    this.once('dom-ready', () => page.tell('Page.resetNavigationHistory'))
  }
}
