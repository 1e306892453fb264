import type { DownloadProgress } from '@/shared/records/update'
import { net } from '@/shell'
import { createWriteStream } from 'node:fs'
import { rm } from 'node:fs/promises'
import { Readable, Transform } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import type { ReadableStream } from 'node:stream/web'
import { fetchOutside } from './fetch-outside'

interface DownloadOptions {
  signal?: AbortSignal
  /** The address comes from outside. */
  isOutside?: boolean
  /** Called with the progress about five times a second, and once at the end. */
  onProgress?(progress: DownloadProgress): void
}

async function ask(address: string, { signal, isOutside }: DownloadOptions): Promise<Response> {
  if (isOutside) return fetchOutside(address, signal)
  const response = await net.fetch(address, { signal, headers: { 'Cache-Control': 'no-cache' } })
  if (response.status !== 200) throw new Error(`${new URL(address).host} answers ${response.status}`)
  return response
}

export const downloadText = async (address: string, signal?: AbortSignal): Promise<string> =>
  (await ask(address, { signal })).text()

/** Downloads a URL to a file. Resolves when it is complete; rejects on any error. */
export async function downloadFile(address: string, file: string, options: DownloadOptions): Promise<void> {
  try {
    await receive(address, file, options)
  } catch (error) {
    // A partial file is of no use, and the disk may be full.
    await rm(file, { force: true })
    throw error
  }
}

async function receive(address: string, file: string, options: DownloadOptions): Promise<void> {
  const { signal, onProgress } = options
  const response = await ask(address, options)
  if (!response.body) throw new Error('an empty answer')
  const total = Number(response.headers.get('content-length'))
  const started = performance.now()
  let transferred = 0
  let told = 0

  const count = new Transform({
    transform(piece: Buffer, _encoding, done) {
      transferred += piece.length
      const now = performance.now()
      if (now - told > 200 || transferred === total) {
        told = now
        const percent = total ? (transferred / total) * 100 : 0
        const bytesPerSecond = Math.round((transferred / (now - started)) * 1000)
        onProgress?.({ total, transferred, percent, bytesPerSecond })
      }
      done(null, piece)
    },
  })
  const body = Readable.fromWeb(response.body as ReadableStream)
  await pipeline(body, count, createWriteStream(file), { signal })
  // A dropped connection can look like the end of the response.
  if (total && transferred !== total) throw new Error('the answer was cut off')
}
