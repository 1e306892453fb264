import { API } from '@/renderer/common/api'
import { callService } from '@/renderer/common/call-service'
import { ulid } from '@/renderer/common/ulid'
import { deployment } from '@/shared/deployment'
import type { AttachmentAccess } from '@/shared/endpoints/ai-agents'
import type { AIAgent } from '@/shared/records/ai'
import type OSS from 'ali-oss'

const partSize = 512 * 1024
const parallel = 3
const refreshSTSTokenInterval = 300_000

export interface UploadReport {
  /** From 0 to 1. */
  progress?: number
  file_url?: string
  name?: string
  error?: unknown
}

/** Uploads a chat's attachments in parts, with the temporary credentials that the service issues for the agent. */
export class OssMultipartUploader {
  private access?: AttachmentAccess
  private client?: OSS
  private checkpoint?: OSS.Checkpoint

  constructor(private readonly agent: AIAgent | null | undefined) {}

  /** Credentials for the storage's client. Undefined if the request fails. */
  async getSTSToken() {
    const reply = await callService('GET', API.get_oss_sts_token_chat, {
      agent_id: this.agent?.id,
      conversation_id: 'ai_conversation',
      uv_id: this.agent?.university_id,
    })
    if (!reply.ok) return void console.error('getSTSToken:', reply.message)
    this.access = reply.data
    const { AccessKeyId, AccessKeySecret, SecurityToken } = reply.data.credentials
    return { accessKeyId: AccessKeyId, accessKeySecret: AccessKeySecret, stsToken: SecurityToken }
  }

  private async getClient(): Promise<OSS> {
    if (this.client) return this.client
    const keys = await this.getSTSToken()
    if (!keys) throw new Error('No credentials')
    const { default: Client } = await import('ali-oss')
    return (this.client = new Client({
      ...deployment.objectStorage.oss,
      ...keys,
      bucket: this.access!.credentials.BucketName,
      refreshSTSTokenInterval,
      refreshSTSToken: async () => (await this.getSTSToken()) ?? keys,
    }))
  }

  /** The last report has the file's public address, or the error. */
  async upload(file: File, report: (report: UploadReport) => void): Promise<void> {
    this.checkpoint = undefined
    try {
      const client = await this.getClient()
      const name = `${this.access!.credentials.UploadDir}/${Date.now()}${ulid()}${file.name}`
      const { res } = await client.multipartUpload(name, file, {
        partSize,
        parallel,
        progress: (progress: number, checkpoint?: OSS.Checkpoint) => {
          this.checkpoint = checkpoint ?? this.checkpoint
          if (progress < 1) report({ progress })
        },
      })
      const [address] = (res as unknown as { requestUrls: string[] }).requestUrls
      report({ progress: 1, name: file.name, file_url: publicAddress(address!, this.access!.cdn_host) })
    } catch (error) {
      // Not the whole error: it carries the request with its credentials.
      const { name, message } = error as Error
      if (name !== 'cancel') console.error('[upload attachment] exception:%s', `${name}: ${message}`)
      report({ error })
    }
  }

  /** Resolves to the stored file's public address. */
  async store(file: File): Promise<string> {
    let last: UploadReport = {}
    await this.upload(file, report => (last = report))
    if (!last.file_url) throw last.error
    return last.file_url
  }

  /** The storage drops the parts that it has. */
  async abortUpload(): Promise<void> {
    const { client, checkpoint } = this
    this.checkpoint = undefined
    client?.cancel()
    if (client && checkpoint?.uploadId)
      await client.abortMultipartUpload(checkpoint.name, checkpoint.uploadId)
  }
}

/**
 * Stored files are read from the content network, if the service names one, under the same path. The address goes
 * into markdown, where a bracket would end it.
 */
export function publicAddress(address: string, cdnHost?: string): string {
  const { origin, pathname } = new URL(address)
  const path = pathname.replace(/[()]/g, bracket => (bracket === '(' ? '%28' : '%29'))
  return (cdnHost ? cdnHost.replace(/\/$/, '') : origin) + path
}
