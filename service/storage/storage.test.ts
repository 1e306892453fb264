/*
 * Runs the storage through real HTTP requests against a started service, with the host given in
 * the path after `/_host/`. The tests get their tokens from the service's own API as a signed-in
 * person, upload by form or in parts, and read the result back from the download host.
 */
import { describe, expect, it } from 'vitest'
import { startService } from '../service'
import { data, running, signedIn, useService } from '../test-service'

useService()

describe('object storage', () => {
  // Returns just the status, which is enough to tell a stored file from a refused one. The file
  // name `picture` has no extension, so the type comes from the blob.
  const upload = async (token: string, key: string, content: Uint8Array<ArrayBuffer>, type: string) => {
    const form = new FormData()
    form.append('file', new Blob([content], { type }), 'picture')
    form.append('token', token)
    form.append('key', key)
    const response = await fetch(`${running.address}/_host/upload.lumora.example/`, {
      method: 'POST',
      body: form,
    })
    return response.status
  }
  const file = (path: string, headers = {}) =>
    fetch(`${running.address}/_host/files.lumora.example/${path}`, { headers })

  // Both services run in one process, so their storage folders differ only by the counter behind
  // the process id. Starting the second must not delete or empty the first one's folder.
  it('keeps its files while another service starts on the same data', async () => {
    const { close } = await startService({ port: 0, data })
    expect(await (await file('logo.png')).text()).toContain('Lumora')
    await close()
  })

  it('stores what the token allows and gives ranges of it', async () => {
    const lin = await signedIn('林晓燕')
    const { token, prefix } = (
      await lin.get<{ token: string; prefix: string }>('/api/v3/user/qiniu-token?type=slide')
    ).data
    const content = new TextEncoder().encode('0123456789')
    expect(await upload(token, `${prefix}a.mp3`, content, 'audio/mpeg')).toBe(200)
    expect(await upload(token, 'elsewhere.mp3', content, 'audio/mpeg')).toBe(403)
    // Replaces the first five characters of the signature and keeps its length, so the refusal
    // comes from comparing the signatures, not their lengths.
    expect(await upload(token.replace(/:.{5}/, ':AAAAA'), `${prefix}b.mp3`, content, 'audio/mpeg')).toBe(401)
    const part = await file(`${prefix}a.mp3`, { Range: 'bytes=2-4' })
    expect([part.status, await part.text()]).toEqual([206, '234'])
    expect((await file('elsewhere.mp3')).status).toBe(404)
  })

  it('joins parts in the order of their numbers', async () => {
    const lin = await signedIn('林晓燕')
    const { token } = (await lin.post<{ token: string }>('/pc/generate_qiniu_token', {})).data
    const key = '1700000000000讲义 1.txt'
    const base = `${running.address}/_host/upload.lumora.example/buckets/cms-attachment/objects/${Buffer.from(key).toString('base64url')}/uploads`
    const send = async (method: string, path: string, body?: string) => {
      const headers = { Authorization: `UpToken ${token}` }
      const response = await fetch(base + path, { method, headers, ...(body && { body }) })
      return (await response.json()) as { uploadId: string; etag: string }
    }
    const { uploadId } = await send('POST', '')
    // Part 2 is sent first and also listed first below, so only sorting by number can yield `hello
    // world`.
    const second = await send('PUT', `/${uploadId}/2`, 'world')
    const first = await send('PUT', `/${uploadId}/1`, 'hello ')
    const parts = [
      { partNumber: 2, etag: second.etag },
      { partNumber: 1, etag: first.etag },
    ]
    await send('POST', `/${uploadId}`, JSON.stringify({ parts, fname: 'a.txt' }))
    expect(await (await file(encodeURIComponent(key))).text()).toBe('hello world')
  })
})
