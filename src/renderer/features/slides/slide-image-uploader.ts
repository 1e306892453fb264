import { API } from '@/renderer/common/api'
import { callService } from '@/renderer/common/call-service'
import { compress, put, type UploadProgress } from '@/renderer/common/qiniu-uploader'
import { deployment } from '@/shared/deployment'

let tokenRequest: Promise<string | undefined> | undefined

/** Puts slide pictures into the object storage, with a token of their own. All sources of a window share it. */
export const slideImageUploader = {
  uptoken: '',
  /** Every key starts with it. */
  prefix: '',
  /** A picture's address is this and its key. */
  qiniuDomain: '',
  uphost: [...deployment.objectStorage.slideUploadHosts] as string[],

  /** Resolves to undefined if the request fails; the previous token then stays. */
  getToken: (): Promise<string | undefined> =>
    (tokenRequest ??= requestToken().finally(() => (tokenRequest = undefined))),

  /** Resolves to the stored key. */
  async upload(picture: Blob, next: (progress: UploadProgress) => void = () => {}): Promise<string> {
    // The token may be on its way, or the previous user's.
    await (tokenRequest ?? (slideImageUploader.uptoken || slideImageUploader.getToken()))
    if (!slideImageUploader.uptoken) throw new Error('No upload token')
    const name = crypto.randomUUID()
    const file = await compress(new File([picture], name, { type: picture.type }))
    return put(`${slideImageUploader.prefix}${Date.now()}${name}`, file, next, slideImageUploader)
  },
}

async function requestToken(): Promise<string | undefined> {
  const { data } = await callService('GET', API.get_qiniu_token, { type: 'slide' })
  if (!data) return undefined
  Object.assign(slideImageUploader, { uptoken: data.token, prefix: data.prefix, qiniuDomain: data.url })
  const host = data.server?.split('//')[1]
  if (host) {
    slideImageUploader.uphost = [...new Set([host, ...slideImageUploader.uphost])]
    testUploadDomain(host)
  }
  return data.token
}

/** Opens the connection ahead of the first upload. */
const testUploadDomain = (host: string) => void fetch(`https://${host}/`, { mode: 'no-cors' }).catch(() => {})
