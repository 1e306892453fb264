import { UpdaterStatus } from '@/shared/constants'
import { deployment } from '@/shared/deployment'
import { packageManifest } from '@/shared/manifest'
import { app, type BrowserWindow } from '@/shell'
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { notify } from '../channels/answer'
import { relaunchArguments } from '../command-line'
import { afterLesson } from '../lesson'
import { leaveOutDebugLines } from '../logs/log-files'
import { lumo } from '../lumo'
import { downloadFile } from './download'
import { openFullUpdates, type FullUpdates } from './full-updates'
import { resourcesFolder } from './installed-client'
import { switchProgram, tidyProgramFolder, unpackUpdate } from './program-folder'
import { checkSignature } from './signature'

/** The window that hears how it goes: the one that asked last. */
let target: BrowserWindow | undefined
let fullUpdates: Promise<FullUpdates> | undefined
let download: { stop: AbortController; ended: Promise<void> } | undefined
let isDownloaded = false
let isReplacing = false

function open(): Promise<FullUpdates> {
  leaveOutDebugLines()
  fullUpdates ??= openFullUpdates(message => {
    notify(target, 'update-msg', message)
    if (message.status !== UpdaterStatus.DOWNLOADED) return
    isDownloaded = true
    quitAndInstall()
  })
  return fullUpdates
}

/** Looks for a newer version and tells the window, or the main window when that is not open. */
export async function checkForUpdate(win = lumo.main.win): Promise<void> {
  target = win
  notify(target, 'app-version', { version: packageManifest.version })
  try {
    await (await open()).check()
  } catch (error) {
    console.error('网络连接问题', error)
  }
}

/** A second request starts the download afresh: it comes from a teacher who no longer believes in the first. */
export function downloadUpdate(): void {
  cancelDownload()
  const stop = new AbortController()
  const run = async () => {
    isDownloaded = false
    try {
      await (await open()).download(stop.signal)
      console.log('downloadUpdate: complete')
    } catch (error) {
      console.error('downloadUpdate:', stop.signal.aborted ? 'cancelled' : error)
    }
  }
  download = { stop, ended: download ? download.ended.then(run) : run() }
}

export const cancelDownload = (): void => download?.stop.abort()

/** Does nothing before there is a complete, verified package; then it waits for the end of a lesson. */
export function quitAndInstall(): void {
  if (!isDownloaded) return
  afterLesson(async () => {
    // The add-in may want the client to stay in the background, but it gets a new one.
    lumo.willQuitApp = true
    ;(await open()).install()
  })
}

// The query keeps caches out of the way.
const packageAddress = `${deployment.updates.part}app.zip?${Date.now()}`

/**
 * Replaces the program of the installed client and starts it again. Whatever fails, the program that runs
 * stays as it is and the teacher is not bothered.
 */
export async function checkForPartUpdates(): Promise<void> {
  if (isReplacing) return
  isReplacing = true
  try {
    const resources = resourcesFolder()
    const file = join(resources, 'app.zip')
    await downloadFile(packageAddress, file)
    const archive = await readFile(file)
    await checkSignature(archive, packageAddress)
    await unpackUpdate(resources, archive)
    console.log('[unzip] the new program is unpacked')
    afterLesson(() => startNewProgram(resources))
  } catch (error) {
    isReplacing = false
    console.error('[checkForPartUpdates]', String(error))
  }
}

/** Open pages still load pieces of the old program, so it goes only when the client is about to end. */
function startNewProgram(resources: string): void {
  console.log('更新完成，正在重启...')
  notify(target, 'partUpdateReady')
  setTimeout(() => {
    try {
      switchProgram(resources)
    } catch (error) {
      isReplacing = false
      return console.error('[checkForPartUpdates]', String(error))
    }
    app.relaunch({ args: relaunchArguments(process.argv) })
    lumo.store.flush()
    app.exit(0)
  }, 1800)
}

/** What an update that was cut off has left behind. */
export function tidyAfterUpdate(): void {
  try {
    tidyProgramFolder(resourcesFolder())
  } catch {
    // Not an installed client, or a folder that only an administrator may change: nothing to tidy.
  }
}
