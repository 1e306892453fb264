/*
 * Simulates the web contents of one window: loading pages, passing messages between page and main
 * process, and ending or crashing pages. A load opens a page after a delay, and a later load ends
 * that page and gives the contents a new main frame. Messages are cloned when sent and delivered
 * through the computer's clock, where a check drops those whose page has been replaced.
 */
import { Emitter } from '@/shell/chromium/events'
import type { WebPreferences } from 'electron'
import type { Computer, Page } from './computer'
import type { PlayedWindow } from './window'

/** How long a page takes to load. */
const loadingTime = 50
/** How long a page may take for an answer before its window counts as unresponsive. */
const patience = 5000

export class PlayedWebContents extends Emitter {
  readonly id: number
  mainFrame = { url: '', parent: null }
  /** How many pages the window has had. */
  loads = 0
  /**
   * No later load resets it. `WindowsWindow` reads it together with `loads` to decide whether
   * mouse moves are still forwarded.
   */
  hasCrashed = false
  private page: Page | undefined
  private loading: unknown

  constructor(
    private readonly computer: Computer,
    private readonly win: PlayedWindow,
    private readonly preferences: WebPreferences,
  ) {
    super()
    this.id = win.id
    // This runs inside the window's constructor, before the window has its `webContents` or is in
    // the computer's list, so listeners should use the contents they are handed.
    computer.app.emit('web-contents-created', {}, this)
  }

  isDestroyed(): boolean {
    return this.win.isDestroyed()
  }

  getURL(): string {
    return this.page?.url ?? this.mainFrame.url
  }

  loadURL(url: string): Promise<void> {
    const { clock } = this.computer
    // A new load cancels one that is still waiting, and the promise of the cancelled load stays
    // pending.
    clock.clearTimeout(this.loading)
    return new Promise(loaded => {
      this.loading = clock.setTimeout(() => {
        if (this.isDestroyed()) return
        this.open(url)
        this.emit('did-navigate', {}, url)
        // Not for a window that was shown before its first paint.
        if (this.loads === 1 && !this.win.isVisible()) this.win.emit('ready-to-show')
        this.emit('did-finish-load')
        loaded()
      }, loadingTime)
    })
  }

  reload(): void {
    void this.loadURL(this.getURL())
  }

  private open(url: string): void {
    // The old page must end first, because `endPage` writes its address into the frame that is
    // replaced just below.
    this.endPage()
    this.loads++
    const frame = (this.mainFrame = { url, parent: null })
    const { clock, ipcMain, openPage } = this.computer
    // The frame object serves as the page's identity: even a reload of the same address makes a
    // new one, so late messages from the old page are dropped.
    const isCurrent = () => !this.isDestroyed() && this.mainFrame === frame
    const event = () => ({ sender: this, senderFrame: frame })
    this.page = openPage({
      url,
      windowId: this.win.id,
      preferences: this.preferences,
      send: (channel, ...args) => {
        // Copied at once, so what the page changes in its objects after sending doesn't reach the
        // main process.
        const copy = structuredClone(args)
        clock.setImmediate(() => isCurrent() && ipcMain.emit(channel, event(), ...copy))
      },
      invoke: (channel, ...args) => {
        const copy = structuredClone(args)
        return new Promise((answered, failed) => {
          clock.setImmediate(() => {
            if (!isCurrent()) return
            // A page that has gone meanwhile never hears the answer.
            const ifCurrent = (action: () => void) => clock.setImmediate(() => isCurrent() && action())
            // Answers are cloned as well, and take a further turn of the clock. A failure arrives
            // as a new error that holds only the text of the original.
            ipcMain.answer(channel, event(), copy).then(
              value => ifCurrent(() => answered(structuredClone(value))),
              error =>
                ifCurrent(() => failed(new Error(`Error invoking remote method '${channel}': ${error}`))),
            )
          })
        })
      },
    })
  }

  send(channel: string, ...args: unknown[]): void {
    const copy = structuredClone(args)
    const { page } = this
    this.computer.clock.setImmediate(() => {
      // The page is the one from the time of sending. If it has been ended or replaced by now, the
      // message is lost.
      if (page && page === this.page) page.receive(channel, ...copy)
    })
  }

  /** Asks the page's own `beforeunload`. */
  async mayClose(): Promise<boolean> {
    const { clock } = this.computer
    const timer = clock.setTimeout(() => this.isDestroyed() || this.win.emit('unresponsive'), patience)
    // Without a page, or if the page has no `mayClose`, closing is allowed. An answer within 5000
    // ms clears the timer before `unresponsive` is sent.
    const isAllowed = await (this.page?.mayClose?.() ?? true)
    clock.clearTimeout(timer)
    return isAllowed
  }

  endPage(): void {
    const { page } = this
    // Keeps the page's last address, so `getURL` and `reload` still work after a crash. Ending
    // twice is harmless, as the second call finds no page.
    this.mainFrame.url = this.getURL()
    this.page = undefined
    page?.end?.()
  }

  /** The window stays as it is. */
  crash(reason = 'crashed'): void {
    this.endPage()
    this.hasCrashed = true
    const details = { reason, exitCode: 1 }
    // The page is gone at once but the news comes later, first to listeners here and then to those
    // of the app.
    this.computer.clock.setImmediate(() => {
      if (this.isDestroyed()) return
      this.emit('render-process-gone', {}, details)
      this.computer.app.emit('render-process-gone', {}, this, details)
    })
  }

  forcefullyCrashRenderer(): void {
    this.crash('killed')
  }

  /** Nobody waits for a page that can't be seen. */
  hang(): void {
    const { clock } = this.computer
    // Visibility is checked when the time is up, not when the hang begins.
    clock.setTimeout(
      () => !this.isDestroyed() && this.win.isSeen() && this.win.emit('unresponsive'),
      patience,
    )
  }

  focus(): void {}
  openDevTools(): void {}
  setWindowOpenHandler(): void {}
  setZoomFactor(): void {}
  async setVisualZoomLevelLimits(): Promise<void> {}
}
