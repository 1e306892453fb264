import { deployment } from '@/shared/deployment'
import { isPushUrl } from '@/shared/push-url'
import { app, type BrowserWindow } from '@/shell'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import type { Ffmpeg } from '../ffmpeg'
import { lumo } from '../lumo'
import { deleteOriginFile, hashOriginFile, readOriginFile } from '../recording/origin-files'
import { forgetPushAddress, keepPushAddress, pushAddressOf } from '../recording/push-address'
import { startWebmPush } from '../recording/webm-push'
import { subscribe } from '../subscribe'
import { answer, listen, notify } from './answer'

export function answerRecorder(): void {
  let current: { pushId: number; ffmpeg: Ffmpeg } | undefined
  let pushes = 0

  function pushRecordStream(pushUrl: string, win: BrowserWindow): number {
    current?.ffmpeg.kill()
    const pushId = ++pushes
    let sent = 0
    const ffmpeg = startWebmPush(pushUrl, ({ time }) => {
      if (time > sent) notify(win, 'recorder-progress', { pushId })
      sent = time
    })
    current = { pushId, ffmpeg }
    const subscriptions = [
      subscribe(win, { closed: ffmpeg.stop }),
      subscribe(win.webContents, { 'render-process-gone': ffmpeg.stop }),
    ]
    void ffmpeg.ended.then(reason => {
      for (const unsubscribe of subscriptions) unsubscribe()
      if (current?.pushId === pushId) current = undefined
      // After the answer that tells the page this id.
      if (reason !== 'stopped') setImmediate(() => notify(win, 'recorder-failed', { pushId, reason }))
    })
    return pushId
  }

  answer('recorder-keep-address', async ({ lessonId, pushUrl }) => {
    if (!isPushUrl(pushUrl)) return false
    await keepPushAddress({ lessonId, pushUrl })
    return true
  })
  answer('recorder-forget-address', forgetPushAddress, undefined)
  answer('recorder-begin', async ({ lessonId }, sender) => {
    const pushUrl = await pushAddressOf(lessonId)
    return pushUrl ? pushRecordStream(pushUrl, sender) : null
  })
  listen('recorder-piece', ({ pushId, bytes }) => {
    if (current?.pushId === pushId) current.ffmpeg.write(bytes)
  })
  answer('recorder-end', async ({ pushId }) => {
    if (current?.pushId === pushId) await Promise.race([current.ffmpeg.stop(), pause(2000)])
  })
}

export function answerOriginFiles(): void {
  // A deck from a mail or an archive lies in the temporary folder too. It is the teacher's also once it is closed.
  const ownFiles = new Set<string>()
  function rememberOpenFiles(): void {
    const { currPath, list } = lumo.store.state.allPresentation
    for (const path of [currPath, ...list.map(file => file.path)]) if (path) ownFiles.add(path)
  }
  rememberOpenFiles()
  const changes = ['setAllPresentation', 'changeOpenPresentations']
  lumo.store.subscribe(({ type }) => changes.includes(type) && rememberOpenFiles())

  answer('hash-origin-file', hashOriginFile, null)
  answer('read-origin-file', readOriginFile, null)
  answer(
    'delete-origin-file',
    async path => {
      const folders = [app.getPath('temp'), join(app.getPath('appData'), deployment.addinFolder)]
      await deleteOriginFile(path, folders, [...ownFiles])
      return true
    },
    false,
  )
}
