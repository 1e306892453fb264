import { mkdirSync, writeFileSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import type { DevToolsSession } from './devtools'

const manifest = {
  manifest_version: 2,
  name: 'Lumora',
  version: '1',
  app: { background: { scripts: ['background.js'] } },
  permissions: [
    'alarms',
    'app.window.alpha',
    'app.window.fullscreen',
    'app.window.fullscreen.overrideEsc',
    'audioCapture',
    'videoCapture',
  ],
}

// Chromium unloads a background page that has been idle for 15 s, whether DevTools is attached or not. An alarm
// keeps it busy, and loads it again if it was unloaded all the same, as happens when all processes were stopped.
const backgroundScript = `chrome.alarms.onAlarm.addListener(() => {})
chrome.alarms.create({ periodInMinutes: 0.05 })
self.ready = true`

/** Chromium runs these to add the app to the user's menus, and to pass every `window.open` to a browser. */
const desktopTools = [
  'update-desktop-database',
  'xdg-desktop-menu',
  'xdg-icon-resource',
  'xdg-open',
  'xdg-settings',
]

const startTimeout = 20_000

/**
 * A minimal packaged Chromium app. Only the windows of such an app can have an alpha channel, so transparent
 * windows are created here and then navigated to their page.
 */
export class AlphaApp {
  private readonly folder: string
  private readonly stubs: string
  private onReady!: (page?: DevToolsSession) => void
  /** Undefined if this Chromium does not run packaged apps. */
  private backgroundPage!: Promise<DevToolsSession | undefined>
  private settled = false
  /**
   * Windows open hidden, and are shown once the window manager can't see them: GNOME gives no keys to one that it has
   * ever seen inside another. With a second debugger attached, such as Playwright's, they can't be shown later.
   */
  hidden = true
  private onNextWindow?: (session: DevToolsSession, targetId: string) => void

  constructor(profile: string) {
    this.folder = join(profile, 'alpha-app')
    this.stubs = join(profile, 'stubs')
    mkdirSync(this.folder, { recursive: true })
    mkdirSync(this.stubs, { recursive: true })
    writeFileSync(join(this.folder, 'manifest.json'), JSON.stringify(manifest))
    writeFileSync(join(this.folder, 'background.js'), backgroundScript)
    writeFileSync(join(this.folder, 'empty.html'), '<!doctype html>')
    for (const tool of desktopTools) writeFileSync(join(this.stubs, tool), '#!/bin/sh\n', { mode: 0o755 })
    this.expectBackgroundPage()
  }

  private expectBackgroundPage(): void {
    this.settled = false
    this.backgroundPage = new Promise(done => {
      this.onReady = done
      setTimeout(() => done(undefined), startTimeout).unref()
    })
    void this.backgroundPage.then(() => (this.settled = true))
  }

  get switches(): Record<string, string> {
    return {
      'disable-extensions-except': this.folder,
      // All three are off in app windows by default.
      'blink-settings': 'localStorageEnabled=true,cookieEnabled=true,syncXHRInDocumentsEnabled=true',
    }
  }

  get env(): NodeJS.ProcessEnv {
    return { PATH: `${this.stubs}${delimiter}${process.env['PATH'] ?? ''}` }
  }

  async isAvailable(): Promise<boolean> {
    return (await this.backgroundPage) !== undefined
  }

  /** Gets every running target that is not a page. The background page may attach as "other", with no URL. */
  onTarget(session: DevToolsSession, type: string, targetId: string): void {
    if (type === 'app') this.onNextWindow?.(session, targetId)
    else if (type === 'background_page' || type === 'other') void this.pollUntilReady(session)
  }

  /** `chrome.app.window` is no sign of readiness: calls made as soon as it exists can hang. */
  private async pollUntilReady(session: DevToolsSession): Promise<void> {
    while (!this.settled) {
      const reply = await session.send('Runtime.evaluate', { expression: 'self.ready' }).catch(() => {})
      if (reply?.result.value === true) {
        void session.ended.then(() => this.expectBackgroundPage())
        return this.onReady(session)
      }
      await wait(10, undefined, { ref: false })
    }
  }

  /** Opens a window on an empty document, one call at a time. Returns undefined if Chromium refuses. */
  async createWindow(width: number): Promise<{ session: DevToolsSession; targetId: string } | undefined> {
    let attached = false
    const target = new Promise<{ session: DevToolsSession; targetId: string }>(found => {
      this.onNextWindow = (session, targetId) => {
        attached = true
        found({ session, targetId })
      }
    })
    const options = {
      frame: 'none',
      hidden: this.hidden,
      alphaEnabled: true,
      resizable: false,
      focused: false,
      outerBounds: { width, height: 200 },
    }
    const expression = `new Promise(done =>
      chrome.app.window.create('empty.html', ${JSON.stringify(options)}, win => done(Boolean(self.latest = win))))`
    const page = await this.backgroundPage
    const reply = await page?.send('Runtime.evaluate', { expression, awaitPromise: true }).catch(() => {})
    // With a second debugger attached, the callback gets no window although there is one.
    return attached || reply?.result.value === true ? target : undefined
  }

  /** Shows the window that was created last, if possible. */
  async showWindow(): Promise<boolean> {
    const page = await this.backgroundPage
    const expression = 'Boolean(latest?.show(false) ?? latest)'
    const reply = await page?.send('Runtime.evaluate', { expression }).catch(() => {})
    return (this.hidden = reply?.result.value === true)
  }
}
