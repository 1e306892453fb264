import { deployment } from '@/shared/deployment'
import type { UploadToken } from '@/shared/records/addin'
import { net } from '@/shell'
import { readFile } from 'node:fs/promises'
import { basename } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { lumo } from '../lumo'
import { exportedFile } from './places'

export interface StoredImage {
  key: string
  /** The picture's public address is this and the key. */
  qiniuDomain: string
}

const timeout = 60_000
const longestPause = 30_000

/** Stores the pictures that the add-in exports, with the credentials that a page has fetched. */
export class AddinImageUploader {
  readonly qiniuDomain: string
  private readonly uptoken: string
  private readonly prefix: string

  constructor({ token, prefix, url }: UploadToken) {
    this.uptoken = token
    this.prefix = prefix
    this.qiniuDomain = url
  }

  /** `id` ends the stored key. Tries twice; resolves to undefined if the picture is missing or cannot be stored. */
  async uploadImage(localPath: string, id: string): Promise<StoredImage | undefined> {
    const file = await exportedFile(localPath)
    if (!file) return undefined
    try {
      const picture = new Blob([await readFile(file)])
      return (await this.send(picture, basename(file), id)) ?? (await this.send(picture, basename(file), id))
    } catch (error) {
      console.error('respErr:', (error as Error).message)
      return undefined
    }
  }

  private async send(picture: Blob, name: string, id: string): Promise<StoredImage | undefined> {
    const form = new FormData()
    form.set('token', this.uptoken)
    form.set('key', `${this.prefix}${Date.now()}${id}`)
    form.set('file', picture, name)
    // The shell's `fetch` does not know Node's forms.
    const { headers, body } = new Request('http://form', { method: 'POST', body: form })
    const response = await net.fetch(deployment.objectStorage.upload, {
      method: 'POST',
      headers: { 'Content-Type': headers.get('content-type')! },
      body: await new Response(body).arrayBuffer(),
      signal: AbortSignal.timeout(timeout),
    })
    if (response.status !== 200) return undefined
    const { key } = (await response.json()) as { key?: string }
    return key ? { key, qiniuDomain: this.qiniuDomain } : undefined
  }
}

/**
 * Stores a slide's picture. The system may still be writing it, and the storage be out of reach for a while. Resolves to
 * undefined once it is not wanted any more.
 */
export async function storePicture(
  path: string,
  id: string,
  isWanted: () => boolean,
): Promise<StoredImage | undefined> {
  for (let pause = 1000; isWanted(); pause = Math.min(2 * pause, longestPause)) {
    const { token } = lumo.store.state.addin
    const image = token && (await new AddinImageUploader(token).uploadImage(path, id))
    if (image) return isWanted() ? image : undefined
    await sleep(pause)
  }
  return undefined
}
