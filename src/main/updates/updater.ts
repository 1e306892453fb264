import { UpdaterStatus } from '@/shared/constants'
import { deployment } from '@/shared/deployment'
import { packageManifest } from '@/shared/manifest'
import { isMac } from '@/shared/platform'
import type { DownloadProgress, UpdateInfo, UpdateMessage } from '@/shared/records/update'
import { app, type BrowserWindow } from '@/shell'
import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { notify } from '../channels/answer'
import { isInLesson, lessonEnd } from '../lesson'
import { leaveOutDebugLines } from '../logs/log-files'
import { lumo } from '../lumo'
import { callOffQuit, cleanUp } from '../quit'
import { relaunchAfterQuit } from '../relaunch'
import { openFullUpdates, type FullUpdates } from './full-updates'
import { resourcesFolder } from './installed-client'
import { switchProgram, recoverProgramFolder } from './program-folder'
import { fetchProgram } from './program-package'

/** Progress goes to the windows that last asked for a check and for a download. */
let checker: BrowserWindow | undefined
let downloader: BrowserWindow | undefined
/** Once that window has closed, progress goes to the main window. */
const orMain = (win: BrowserWindow | undefined) => (win && !win.isDestroyed() ? win : lumo.main.win)

let offered: UpdateInfo | undefined
/** Of the current download, as last reported. */
let progress: DownloadProgress | undefined

function report(message: UpdateMessage): void {
  if (message.status === UpdaterStatus.AVAILABLE) offered = message.info
  if (message.status === UpdaterStatus.DOWNLOAD) progress = message.info
  notify(orMain(message.status < UpdaterStatus.DOWNLOAD ? checker : downloader), 'update-msg', message)
}

/** Looks for a newer version. */
export async function checkForUpdate(win?: BrowserWindow): Promise<void> {
  checker = win
  notify(orMain(checker), 'app-version', { version: packageManifest.version })
  try {
    await (await open()).check()
  } catch (error) {
    console.error('网络连接问题', error)
  }
}

// ── Downloads, one at a time

let download: { stop: AbortController; ended: Promise<void> } | undefined

/** A new request aborts the running download first. */
function startDownload(name: string, run: (signal: AbortSignal) => Promise<void>): void {
  cancelDownload()
  const stop = new AbortController()
  const ended = Promise.resolve(download?.ended)
    .then(() => {
      progress = undefined
      return run(stop.signal)
    })
    .catch(error => {
      console.error(name, stop.signal.aborted ? 'cancelled' : error)
      if (!stop.signal.aborted) offerRetry()
    })
  download = { stop, ended }
}

/** At 100 % the window offers to install the package, which may have turned out to be unusable. */
function offerRetry(): void {
  if (!progress) return
  const percent = Math.min(progress.percent, 99)
  report({ status: UpdaterStatus.DOWNLOAD, info: { ...progress, percent } })
}

/** Also cancels an update that is complete and waits for the end of a lesson. */
export const cancelDownload = (): void => download?.stop.abort()

// ── The whole client

let fullUpdates: Promise<FullUpdates> | undefined
/** There is a complete, verified package, and no lesson that it would end. */
let isInstallable = false

function open(): Promise<FullUpdates> {
  leaveOutDebugLines()
  return (fullUpdates ??= openFullUpdates(report))
}

export function downloadUpdate(win: BrowserWindow): void {
  downloader = win
  startDownload('downloadUpdate:', async signal => {
    isInstallable = false
    await (await open()).download(signal)
    console.log('downloadUpdate: complete')
    await lessonEnd(signal)
    isInstallable = true
    await quitAndInstall()
  })
}

export async function quitAndInstall(): Promise<void> {
  if (!isInstallable) return
  // The add-in may want the client to stay in the background, but it gets a new one.
  lumo.willQuitApp = true
  await cleanUp()
  const updates = await open()
  try {
    updates.install()
  } catch (error) {
    callOffQuit()
    throw error
  }
}

// ── The program's folder alone

// The query bypasses caches.
const packageAddress = `${deployment.updates.part}app.zip?${Date.now()}`

/** On any failure the running program stays unchanged. */
export function checkForPartUpdates(win: BrowserWindow): void {
  // It would break the signature of the installed client, which macOS then refuses to start.
  if (isMac()) return downloadUpdate(win)
  downloader = win
  startDownload('[checkForPartUpdates]', async signal => {
    const resources = resourcesFolder()
    const file = join(resources, 'app.zip')
    try {
      await writeFile(file, '')
    } catch {
      // An installation for all users needs elevation, which only the installer can request.
      return downloadUpdate(win)
    }
    await fetchProgram(packageAddress, { file, signal, report })
    console.log('[unzip] the new program is unpacked')
    if (offered) report({ status: UpdaterStatus.DOWNLOADED, info: offered })
    do {
      await lessonEnd(signal)
      console.log('更新完成，正在重启...')
      notify(orMain(downloader), 'partUpdateReady')
      await pause(1800, undefined, { signal })
      // The teacher may have entered one meanwhile.
    } while (isInLesson())
    try {
      // Open pages still load chunks of the old program, so it is replaced at the very end.
      switchProgram(resources)
    } catch (error) {
      // Windows can refuse to move a folder whose modules are loaded.
      console.error('[checkForPartUpdates] the installer takes over:', error)
      return downloadUpdate(win)
    }
    relaunchAfterQuit()
    lumo.store.flush()
    app.exit(0)
  })
}

/** Removes what an interrupted update has left behind. */
export function cleanUpAfterUpdate(): void {
  try {
    recoverProgramFolder(resourcesFolder())
  } catch {
    // Not an installed client, or a folder that only an administrator may change: nothing to clean up.
  }
}
