/*
 * Uploads in two steps: the service grants a token, a key prefix and addresses, then the file goes
 * to the storage server as a form.
 */
import { get, picture } from './service'

/** Puts a file into the object storage and returns its public address. */
export async function uploadFile(file: File): Promise<string> {
  type Grant = Record<'token' | 'prefix' | 'url' | 'server', string>
  const { token, prefix, url, server } = await get<Grant>('/api/v3/user/qiniu-token?type=phone')
  // The time keeps equal names apart, and other characters are dropped: "作业 1.png" ends in
  // "-1.png".
  const key = `${prefix}${Date.now()}-${file.name.replace(/[^\w.]/g, '')}`
  const body = new FormData()
  body.set('token', token)
  body.set('key', key)
  body.set('file', file)
  const response = await fetch(picture(`${server}/`), { method: 'POST', body })
  if (!response.ok) throw new Error(`The upload failed with status ${response.status}`)
  return url + key
}
