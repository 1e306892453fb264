/*
 * Takes a presentation file from an upload request to a storage path saved at the service, driven
 * by bus messages. A requested file is hashed and compared with the list in local storage: a match
 * only has its known object reported, anything else waits on a timer and then goes to the
 * uploader. The uploader emits `CompleteUpload` on the same topic, so the second half runs as a
 * command of its own that stores the record, reports the path and deletes the copy.
 */
import { API } from '@/renderer/common/api'
import { bridge } from '@/renderer/common/bridge'
import type { BusMessages } from '@/renderer/common/bus-messages'
import { callService } from '@/renderer/common/call-service'
import { eventBus } from '@/renderer/common/event-bus'
import { useTimers } from '@/renderer/common/use-timers'
import type { OriginFile, UploadedOriginFile } from '@/shared/records/addin'
import type { Id } from '@/shared/records/id'
import { onScopeDispose } from 'vue'
import { OriginFileUploader } from './origin-file-uploader'
import { readStored, writeStored, type UploadedFile } from './stored'

/** 10 to 25 minutes, so that a school's classes don't all upload at the bell. */
const uploadDelay = () => (10 * 60 + Math.trunc(15 * 60 * Math.random())) * 1000

function localFiles(): UploadedFile[] {
  // The parsed value is null on a first run and can have any shape, so whatever is not an array
  // counts as an empty list.
  const files = readStored('LocalFiles')
  return Array.isArray(files) ? files : []
}

async function saveOriginFilePathToOSS(presId: Id, { url, bucketName, fileSize }: UploadedFile) {
  if (!presId || !url || !bucketName) return
  const body = { presentationId: presId, bucket: bucketName, filePath: url, size: fileSize }
  const reply = await callService('POST', API.teacher.save_presentation_oss_path, body)
  if (reply.ok) console.log('[saveOriginFilePathToOSS] saved')
  else console.error('[saveOriginFilePathToOSS] error:%s', reply.message)
}

/** Uploads the add-in's copy of the presentation during the lesson, by the commands of the bus topic `UPLOAD`. */
export function useOriginFiles(): void {
  const { after } = useTimers()
  const fileUpload = new OriginFileUploader()
  /** Paths of the copies that still exist. */
  const originFilesQueue = new Set<string>()
  let cancelWaiting = () => {}

  async function deleteTempOriginFile(localPath: string): Promise<void> {
    // Taken out before the await, so that a `ClearTempFiles` arriving meanwhile does not request
    // the same deletion again.
    originFilesQueue.delete(localPath)
    if (await bridge.invoke('delete-origin-file', localPath)) console.log('[deleteTempOriginFile] deleted')
  }

  async function tryUploadOriginFile(file: OriginFile): Promise<void> {
    const hash = file.localPath && (await bridge.invoke('hash-origin-file', file.localPath))
    if (!hash) return
    // The presentation's id is not compared: the same file under another id reuses the stored
    // object, and only its path is saved for the new id.
    const known = localFiles().find(
      other => other.title === file.title && other.slidesCount === file.total && other.hash === hash,
    )
    if (known) {
      await Promise.all([saveOriginFilePathToOSS(file.presId, known), deleteTempOriginFile(file.localPath)])
      return
    }
    // Only one file waits at a time. A newer one replaces it, while the replaced path stays in the
    // queue until `ClearTempFiles`.
    cancelWaiting()
    originFilesQueue.add(file.localPath)
    cancelWaiting = after(uploadDelay(), () => void fileUpload.uploadFile(file))
    console.log('[tryUploadOriginFile] waiting')
  }

  async function completeUploadOriginFile(file: UploadedOriginFile): Promise<void> {
    const { url, bucketName, fileSize, title, localPath, total, hash } = file
    const uploaded = { url, bucketName, fileSize, title, localPath, slidesCount: total, hash }
    // An object of the same name has just been overwritten.
    writeStored('LocalFiles', [...localFiles().filter(other => other.url !== url), uploaded])
    // The record is stored by now, so if saving the path fails, a later request for the same file
    // reports it again without another upload.
    await Promise.all([saveOriginFilePathToOSS(file.presId, uploaded), deleteTempOriginFile(localPath)])
  }

  async function clearTempFiles(): Promise<void> {
    cancelWaiting()
    // Spread into an array first, because each call removes its path from the set.
    await Promise.all([...originFilesQueue].map(deleteTempOriginFile))
  }

  async function execCommandForUpload(message: BusMessages['UPLOAD']): Promise<void> {
    switch (message.command) {
      case 'TryUploadOriginFile':
        return tryUploadOriginFile(message.val)
      case 'CompleteUpload':
        return completeUploadOriginFile(message.val)
      case 'AbortUpload':
        return fileUpload.abortUpload()
      case 'ClearTempFiles':
        return clearTempFiles()
    }
  }

  onScopeDispose(
    eventBus.on('UPLOAD', message => {
      execCommandForUpload(message).catch(error => console.error('[upload] exception:%s', error))
    }),
  )
  // Its completion could no longer be reported to the lesson.
  onScopeDispose(() => fileUpload.abortUpload())
}
