import { isMac } from '@/shared/platform'
import { app, type BrowserWindow } from '@/shell'
import { statSync, writeFileSync } from 'node:fs'
import { copyFile, readdir, rm } from 'node:fs/promises'
import { uptime } from 'node:os'
import { join } from 'node:path'
import { lumo } from '../lumo'
import { loadPage } from '../pages'
import { relaunchAfterQuit } from '../relaunch'
import { followEscape } from '../shortcuts'
import { letMouseThrough } from './mouse-through'

/**
 * The main window's page has crashed. If the window was visible, the client relaunches; a hidden page
 * is only reloaded, because the add-in still uses it.
 */
export function recoverFromCrash(win: BrowserWindow, details: { reason: string }): void {
  const killed = details.reason === 'killed'
  console.error(killed ? 'crashed killed:' : 'render-process-gone:', details)
  setTimeout(() => void copyCrashDumps(), 1000)
  if (lumo.willQuitApp) return
  const wasVisible = !win.isDestroyed() && win.isVisible()
  setTimeout(() => {
    if (wasVisible) void relaunch()
    else reload(win)
  }, 3000)
}

/**
 * In the Chromium shell the browser is a process of its own, and all windows are gone with it. A client in the
 * background only waits for the add-in, which starts it when it needs it.
 */
export function recoverFromBrowserCrash(): void {
  if (lumo.willQuitApp || lumo.main.isIntray) app.exit(1)
  else void relaunch()
}

const frozen = new WeakSet<BrowserWindow>()

/** A page that no longer answers counts as crashed. */
export function endFrozenPage(win: BrowserWindow): void {
  console.error('main renderer unresponsive')
  frozen.add(win)
  win.webContents.forcefullyCrashRenderer()
}

const crashMark = () => join(app.getPath('userData'), 'page-crash')

/**
 * The client has just ended because its page crashed, so the same teacher is waiting for it. A file tells, not the
 * command line: the add-in may start the client again before it has relaunched itself.
 */
export function followsCrash(): boolean {
  const age = Date.now() - (statSync(crashMark(), { throwIfNoEntry: false })?.mtimeMs ?? 0)
  return Math.abs(age) < Math.min(60, uptime()) * 1000
}

/** For when the teacher sees the window again. */
export const forgetCrash = () => void rm(crashMark(), { force: true }).catch(() => {})

async function relaunch(): Promise<void> {
  // An update that waits for the lesson's end would be installed as this process exits.
  const { cancelDownload } = await import('../updates/updater')
  cancelDownload()
  try {
    writeFileSync(crashMark(), '')
  } catch (error) {
    console.error('The crash is not noted:', String(error))
  }
  relaunchAfterQuit()
  lumo.store.flush()
  app.exit(0)
}

/** The new page knows nothing of what the old one had taken from the other programs. */
function reload(win: BrowserWindow): void {
  if (win.isDestroyed()) return
  followEscape(false)
  lumo.main.hasUnsentAnswers = false
  letMouseThrough(win, false)
  // What froze the page must not open again by itself.
  if (frozen.delete(win)) void loadPage(win, { page: 'teacher' })
  else win.webContents.reload()
}

/** Copies the crash dumps into the log folder, so that they are exported with the logs. */
async function copyCrashDumps(): Promise<void> {
  const folder = lumo.logFilePath
  if (!folder) return console.error('No log folder for the crash dumps')
  const source = join(folder, isMac() ? 'completed' : 'reports')
  try {
    const entries = await readdir(source, { withFileTypes: true })
    const dumps = entries.filter(entry => entry.isFile()).map(entry => entry.name)
    await Promise.all(dumps.map(name => copyFile(join(source, name), join(folder, name))))
    console.log('Crash dumps copied to the log folder:', dumps)
  } catch (error) {
    console.error('Crash dumps are not copied:', String(error))
  }
}
