import { deployment } from '@/shared/deployment'
import { API } from './api'
import { callService } from './call-service'
import { sleep } from './common-utils'
import { encodePicture } from './encode-picture'

export interface UploadProgress {
  /** `percent` runs from 0 to 100. */
  total: { loaded: number; size: number; percent: number }
}

export interface UploadHandlers {
  next?: (progress: UploadProgress) => void
  error?: (error: unknown) => void
  complete?: (result: { key: string }) => void
}

const hour = 3_600_000
const retryCount = 3
/**
 * Of the first attempt, in milliseconds. Otherwise one whose connection has died would end after many minutes. Each further
 * attempt has twice as long: a slow line is silent too, as all that the system or a proxy has taken counts as sent.
 */
const longestSilence = 60_000

let timer: ReturnType<typeof setInterval> | undefined

/** Uploads files to the service's object storage, where they are publicly readable. */
export const qiniuUploader = {
  /** A stored file's address is this and its key; `publicAddress` joins them. */
  qiniuDomain: deployment.objectStorage.public,
  bucketName: 'cms-attachment',
  /** Token lifetime in seconds. */
  tokenExpiredTime: 3600,
  uptoken: '',

  async getToken(): Promise<string | undefined> {
    const { bucketName: bucket_name, tokenExpiredTime: expired_time } = qiniuUploader
    const reply = await callService('POST', API.qiniu_token, { bucket_name, expired_time })
    if (reply.ok) qiniuUploader.uptoken = reply.data.token
    else console.error('qiniu_token:', reply.message)
    return reply.data?.token
  },

  /** Fetches a token now and every hour. Pages that upload often call it when they are set up. */
  init(): void {
    const fetchToken = () => void qiniuUploader.getToken() // after a failure, the next upload asks again
    clearInterval(timer)
    timer = setInterval(fetchToken, hour)
    fetchToken()
  },

  /** Uploads a picture, compressed first if that makes it smaller. One of `error` and `complete` is always called. */
  upload: async (file: File, handlers?: UploadHandlers): Promise<void> =>
    report(put(objectKey(file), await compress(file), handlers?.next), handlers),

  /** Uploads a file as it is. */
  uploadFile: (file: File, handlers?: UploadHandlers): Promise<void> =>
    report(put(objectKey(file), file, handlers?.next), handlers),
}

/** Uploads a picture and returns its public address. */
export async function uploadPicture(file: File, next?: UploadHandlers['next']): Promise<string> {
  return publicAddress(await put(objectKey(file), await compress(file), next))
}

/** The key includes the file name, which may contain characters that are reserved in URLs. */
export function publicAddress(key: string): string {
  return qiniuUploader.qiniuDomain + key.replace(/[\s%?#\\]/g, encodeURIComponent)
}

const objectKey = (file: File) => `${Date.now()}${file.name}`

async function report(upload: Promise<string>, handlers: UploadHandlers = {}): Promise<void> {
  const { error = console.error, complete = console.log } = handlers
  await upload.then(key => complete({ key }), error)
}

/** Whose token an upload uses, and where it goes. */
export interface UploadAccount {
  uptoken: string
  /** Renews `uptoken`. */
  getToken: () => Promise<string | undefined>
  /** Upload hosts, most preferred first. By default the deployment's. */
  uphost?: string[]
}

/** Uploads the file under the key, with retries. Replaces a missing or expired token. */
export async function put(
  key: string,
  file: File,
  next = logProgress,
  account: UploadAccount = qiniuUploader,
): Promise<string> {
  for (let attempt = 1; ; attempt++) {
    try {
      if (!account.uptoken && !(await account.getToken())) throw new Error('No upload token')
      return await send(key, file, next, account, longestSilence * 2 ** (attempt - 1))
    } catch (error) {
      const status = (error as { code?: unknown }).code
      const isTemporary = status === 0 || status === 401 || (Number(status) >= 500 && Number(status) < 600)
      if (!isTemporary || attempt > retryCount) throw error
      if (status === 401) account.uptoken = ''
      await sleep(500 * attempt)
    }
  }
}

const logProgress = ({ total }: UploadProgress) => console.log(`进度：${total.percent}% `)

/** One attempt. Files over 4 MB go in parts. */
async function send(
  key: string,
  file: File,
  next: (progress: UploadProgress) => void,
  account: UploadAccount,
  timeout: number,
): Promise<string> {
  const { upload } = await import('qiniu-js')
  const { host, protocol } = new URL(deployment.objectStorage.upload)
  const config = {
    uphost: account.uphost ?? host,
    upprotocol: protocol as 'https:',
    useCdnDomain: false,
    retryCount: 0, // the library's retries skip most server errors and have no back-off
    disableStatisticsReport: true,
  }
  let silence: ReturnType<typeof setTimeout> | undefined
  const sent = new Promise<string>((resolve, reject) => {
    function listen(): void {
      clearTimeout(silence)
      silence = setTimeout(() => {
        sending.unsubscribe()
        reject(Object.assign(new Error('Nothing comes from the storage'), { code: 0 }))
      }, timeout)
    }
    const sending = upload(file, key, account.uptoken, {}, config).subscribe({
      next(progress) {
        listen()
        next(progress)
      },
      error: reject,
      complete: (result: { key: string }) => resolve(result.key),
    })
    listen()
  })
  return sent.finally(() => clearTimeout(silence))
}

/** Recompresses the picture; returns the original if the result is not smaller. */
export async function compress(file: File): Promise<File> {
  if (!['image/png', 'image/jpeg', 'image/webp'].includes(file.type)) return file
  try {
    const smaller = await encodePicture(file, file.type, 0.9)
    return smaller.size < file.size ? new File([smaller], file.name, { type: file.type }) : file
  } catch {
    return file // not a decodable picture: upload it unchanged
  }
}
