import { app } from '@/shell'
import { existsSync, mkdirSync, mkdtempSync, rmdirSync } from 'node:fs'
import { join } from 'node:path'
import { Recordings, type Recording } from '../director-recorder/recordings'
import { lumo } from '../lumo'
import { subscribe } from '../subscribe'
import { directorLessonWindow } from '../windows/director-windows'
import { answer, listen, notify } from './answer'

/** On Windows it is often elsewhere than in the home folder, such as in OneDrive. */
function desktopFolder(): string {
  try {
    return app.getPath('desktop')
  } catch (error) {
    console.error('[desktopFolder] exception:%s', error)
    return `${app.getPath('home')}/Desktop`
  }
}

/** The chosen folder, unless it can't be written to, as on a drive that is gone. */
function recordingFolder(): string {
  const { location } = lumo.store.state.director.setting
  if (!location) return desktopFolder()
  try {
    // Windows refuses a drive's root.
    if (!existsSync(location)) mkdirSync(location, { recursive: true })
    // It doesn't tell a folder's rights either.
    rmdirSync(mkdtempSync(join(location, '.lumora-')))
    return location
  } catch (error) {
    console.error('[recordingFolder] exception:%s', error)
    return desktopFolder()
  }
}

export function answerDirectorRecorder(): void {
  const recordings = new Recordings(changes => lumo.store.dispatch('director/setSetting', changes))
  const { transcoding, transcodings } = lumo.store.state.director.setting
  // Earlier versions stored only the last one.
  void recordings.resume(transcodings.length > 0 || !transcoding ? transcodings : [transcoding])
  const running = new Map<number, { recording: Recording; subscriptions: (() => void)[] }>()
  let lastId = 0
  /** Since the station's last start command. */
  let lastRecording: Recording | undefined

  function end(recordingId: number): void {
    const entry = running.get(recordingId)
    if (!entry) return
    running.delete(recordingId)
    for (const unsubscribe of entry.subscriptions) unsubscribe()
    lumo.store.dispatch('director/setRecordDisk', 'ok')
    void entry.recording.end()
  }

  answer('director-recording-begin', ({ title, startTime, rtmpUrl }, win) => {
    const recordingId = ++lastId
    const recording = recordings.begin({
      folder: recordingFolder(),
      title,
      startTime,
      rtmpUrl,
      // After the answer that tells the page this id.
      onPushFailed: () => setImmediate(() => notify(win, 'director-push-failed', { recordingId })),
      onPushStalled: isStalled => notify(win, 'director-push-stalled', { recordingId, isStalled }),
      onDisk: disk => running.has(recordingId) && lumo.store.dispatch('director/setRecordDisk', disk),
    })
    lastRecording = recording
    const onPageGone = () => {
      end(recordingId)
      // The page can no longer tell the station, whose counter would run on.
      lumo.store.dispatch('director/setRecordSourceActive', false)
    }
    const onShutdown = () => {
      onPageGone()
      // Windows ends the process now, and the next start has to know that the MP4 file is still to be made.
      lumo.store.flush()
    }
    const subscriptions = [
      subscribe(win, { closed: onPageGone, 'session-end': onShutdown }),
      subscribe(win.webContents, { 'render-process-gone': onPageGone, 'did-navigate': onPageGone }),
    ]
    running.set(recordingId, { recording, subscriptions })
    return recordingId
  })
  listen('start-record-lesson', () => {
    lastRecording = undefined
    recordings.forgetDone()
    directorLessonWindow.sendWhenReady('start-record-lesson')
  })
  const endRecording = async () => {
    directorLessonWindow.sendWhenReady('end-record-lesson')
    const outcome = await lastRecording?.outcome()
    return recordings.hasUnsaved ? 'not saved' : (outcome ?? 'nothing recorded')
  }
  answer('end-record-lesson', endRecording, 'nothing recorded')
  listen('director-recording-piece', ({ recordingId, bytes }) =>
    running.get(recordingId)?.recording.write(bytes),
  )
  listen('director-recording-end', ({ recordingId }) => end(recordingId))
  listen('start-transcoding', ({ filePath }) => recordings.retry(filePath, recordingFolder()))
  answer('get-desktop-folder', desktopFolder)
}
