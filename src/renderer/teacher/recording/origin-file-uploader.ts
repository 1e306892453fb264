import { API } from '@/renderer/common/api'
import { bridge } from '@/renderer/common/bridge'
import { callService, unwrap } from '@/renderer/common/call-service'
import { sleep } from '@/renderer/common/common-utils'
import { eventBus } from '@/renderer/common/event-bus'
import { deployment } from '@/shared/deployment'
import type { OssCredentials } from '@/shared/endpoints/uploads'
import type { OriginFile } from '@/shared/records/addin'
import type OSS from 'ali-oss'

const partSize = 512 * 1024
const parallel = 3
/** After a failure the upload continues from its checkpoint. */
const maxRetries = 3
const retryDelay = 1000

function objectName(folder: string, { title, presId, localPath }: OriginFile): string {
  const extension = /\.[^./\\]+$/.exec(localPath)?.[0] ?? '.pptx'
  return `${folder}/${`${title}_${presId}`.replace(/[\s/\\]/g, '')}${extension}`
}

async function createClient(option: OssCredentials): Promise<OSS> {
  const { default: Client } = await import('ali-oss')
  return new Client({
    ...deployment.objectStorage.oss,
    accessKeyId: option.AccessKeyId,
    accessKeySecret: option.AccessKeySecret,
    stsToken: option.SecurityToken,
    bucket: option.BucketName,
    refreshSTSTokenInterval: 3600_000,
  })
}

/** Uploads the presentation file that the add-in shows, and reports its completion on the bus topic `UPLOAD`. */
export class OriginFileUploader {
  private upload = new AbortController()

  /** Never rejects: failures are logged. */
  async uploadFile(fileInfo: OriginFile): Promise<void> {
    this.upload = new AbortController()
    const { signal } = this.upload
    try {
      const option = unwrap(await callService('GET', API.get_oss_sts_token)).credentials
      const file = await bridge.invoke('read-origin-file', fileInfo.localPath)
      if (!file) return
      const name = objectName(option.UploadDir, fileInfo)
      await uploadParts(await createClient(option), name, new Blob([file.content]), signal)
      const fileSize = Math.trunc(file.content.length / 1024)
      const val = { ...fileInfo, url: name, name, bucketName: option.BucketName, fileSize, hash: file.hash }
      eventBus.emit('UPLOAD', { command: 'CompleteUpload', val })
    } catch (error) {
      // Not the whole error: it carries the request with its credentials.
      const { name, message } = error as Error
      if (!signal.aborted) console.error('[uploadFile] exception:%s', `${name}: ${message}`)
    }
  }

  abortUpload(): void {
    this.upload.abort()
  }
}

/** An upload that is cancelled or fails for good is aborted at the storage, which then drops its parts. */
async function uploadParts(client: OSS, name: string, file: Blob, signal: AbortSignal): Promise<void> {
  let checkpoint: OSS.Checkpoint | undefined
  function progress(_share: number, reached?: OSS.Checkpoint): void {
    checkpoint = reached ?? checkpoint
  }
  signal.addEventListener('abort', () => client.cancel())
  const cancelled = new Promise(resolve => signal.addEventListener('abort', resolve))

  for (let retries = 0; ; retries++) {
    try {
      signal.throwIfAborted()
      // A cancelled client still waits for the parts that are under way, which on a bad line takes long.
      await Promise.race([
        client.multipartUpload(name, file, { partSize, parallel, checkpoint, progress }),
        cancelled,
      ])
      signal.throwIfAborted()
      return
    } catch (error) {
      if (signal.aborted || retries === maxRetries) {
        if (checkpoint) await client.abortMultipartUpload(name, checkpoint.uploadId)
        throw error
      }
      await sleep(retryDelay)
    }
  }
}
