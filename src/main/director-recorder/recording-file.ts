import { existsSync } from 'node:fs'
import { copyFile, mkdir, open, rename, rm, type FileHandle } from 'node:fs/promises'
import { dirname, resolve, sep } from 'node:path'

/** The title without anything that a file system could mind, and the start's minute in local time. */
export function recordingName(title: string, startTime: number): string {
  const start = new Date(startTime)
  const stamp = [
    start.getFullYear(),
    start.getMonth() + 1,
    start.getDate(),
    start.getHours(),
    start.getMinutes(),
  ]
    .map(part => String(part).padStart(2, '0'))
    .join('')
  return `${title.replace(/[^\u4e00-\u9fa5()\w]/g, '') || '导播录制'}_${stamp}`
}

export const mp4PathOf = (webmPath: string): string => webmPath.replace(/\.webm$/, '.mp4')

/** A new path in the folder, with forward slashes. A name that is taken gets a number. */
export function getFilePath(folder: string, name: string, isReserved: (path: string) => boolean): string {
  for (let number = 1; ; number++) {
    const file = number === 1 ? `${name}.webm` : `${name}(${number}).webm`
    const path = resolve(folder, file).replaceAll(sep, '/')
    if (!isReserved(path) && !existsSync(path) && !existsSync(mp4PathOf(path))) return path
  }
}

/**
 * A WebM file that is only ever appended to, so that it plays up to its last piece whatever happens to the client.
 * Pieces that cannot be written wait in memory, and are tried again with the next one.
 */
export class RecordingFile {
  private readonly unwritten: Uint8Array[] = []
  private handle?: FileHandle
  /** The last piece could not be written. */
  isFailing = false
  /** Of all pieces, written or not. */
  size = 0
  private queue: Promise<unknown> = Promise.resolve()
  private onEnded = () => {}
  /** Resolves when the last piece has been written, or could not be. */
  readonly ended = new Promise<void>(resolve => (this.onEnded = resolve))

  /** `isCreated` is whether the file is on the disk already. */
  constructor(
    public path: string,
    private isCreated = false,
  ) {}

  get isWhole(): boolean {
    return this.unwritten.length === 0
  }

  appendMedia(bytes: Uint8Array): void {
    this.unwritten.push(bytes)
    this.size += bytes.length
    this.inTurn(() => this.write()).catch(error => {
      if (!this.isFailing) console.error('[appendMedia] exception:%s', error)
      this.isFailing = true
    })
  }

  /** Writes the rest and closes the file. After a rejection it can be called again. */
  saveMedia(): Promise<void> {
    return this.inTurn(async () => {
      try {
        await this.write()
      } finally {
        this.onEnded()
        await this.close()
      }
    })
  }

  /** Goes on with the file in another place. After a rejection it is still in the old one. */
  moveTo(path: string): Promise<void> {
    return this.inTurn(async () => {
      if (this.isCreated) {
        await rename(this.path, path).catch(async () => {
          // From another drive, or from a folder that can only be read by now.
          await copyFile(this.path, path)
          await rm(this.path).catch(() => {})
        })
      }
      this.path = path
    })
  }

  private inTurn(step: () => Promise<void>): Promise<void> {
    const done = this.queue.then(step)
    this.queue = done.catch(() => {})
    return done
  }

  private async write(): Promise<void> {
    for (let piece; (piece = this.unwritten[0]);) {
      this.handle ??= await this.open()
      const { bytesWritten } = await this.handle.write(piece)
      if (bytesWritten < piece.length) this.unwritten[0] = piece.subarray(bytesWritten)
      else this.unwritten.shift()
      this.isFailing = false
    }
  }

  private async open(): Promise<FileHandle> {
    // Windows refuses a drive's root. If the folder is missing, opening the file reports that.
    await mkdir(dirname(this.path), { recursive: true }).catch(() => {})
    const handle = await open(this.path, this.isCreated ? 'a' : 'ax')
    this.isCreated = true
    return handle
  }

  private async close(): Promise<void> {
    const { handle } = this
    this.handle = undefined
    await handle?.close()
  }
}
