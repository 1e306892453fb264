import { createHash, createHmac, randomBytes, timingSafeEqual } from 'node:crypto'
import { createReadStream, createWriteStream, mkdirSync, readdirSync, rmSync, writeFileSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { join } from 'node:path'
import { Readable, Transform } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import { ServiceError } from '../core/errors'
import { initialFiles } from './initial-files'
import { resizePicture } from './pictures'

export interface StoredObject {
  file: string
  type: string
  size: number
  hash: string
}

/** What an upload token allows; it travels inside the token, signed. */
interface Policy {
  /** The bucket, and after a colon the beginning of the keys that may be written. */
  scope: string
  isPrefixalScope?: 1
  /** Seconds since the epoch. */
  deadline: number
}

interface PartsUpload {
  key: string
  parts: Map<number, { file: string; etag: string }>
}

const accessKey = 'lumora-stand-in'
const maxSize = 2 * 1024 ** 3

const badToken = () => new ServiceError(401, 'bad token', { status: 401 })

let storages = 0

/**
 * Returns a folder for this instance alone, since a second `npm start` briefly shares the data folder. Deletes
 * the folders of processes that have exited.
 */
function ownFolder(parent: string): string {
  mkdirSync(parent, { recursive: true })
  for (const name of readdirSync(parent)) {
    if (!isRunning(parseInt(name))) rmSync(join(parent, name), { recursive: true, force: true })
  }
  return join(parent, `${process.pid}-${++storages}`)
}

function isRunning(processId: number): boolean {
  try {
    return process.kill(processId, 0)
  } catch {
    return false
  }
}

/** Object storage. Files are streamed to disk and indexed in memory. Every start has only the initial files. */
export class Storage {
  private readonly folder: string
  private readonly secretKey = randomBytes(32)
  private objects = new Map<string, StoredObject>()
  private uploads = new Map<string, PartsUpload>()
  private pictures = new Map<string, Promise<StoredObject | undefined>>()
  private count = 0

  constructor(dataFolder: string) {
    this.folder = ownFolder(join(dataFolder, 'objects'))
    this.clear()
  }

  clear(): void {
    rmSync(this.folder, { recursive: true, force: true })
    mkdirSync(this.folder, { recursive: true })
    this.objects.clear()
    this.uploads.clear()
    this.pictures.clear()
    for (const [address, content, type = 'image/svg+xml'] of initialFiles) {
      const file = this.newFile()
      writeFileSync(file, content)
      const key = decodeURIComponent(new URL(address).pathname.slice(1))
      this.objects.set(key, { file, type, size: Buffer.byteLength(content), hash: key })
    }
  }

  // ── Tokens ────────────────────────────────────────────────────────────────────────────────────────────

  issueToken(bucket: string, seconds: number, prefix = ''): string {
    const policy: Policy = {
      scope: prefix ? `${bucket}:${prefix}` : bucket,
      ...(prefix && { isPrefixalScope: 1 }),
      deadline: Math.floor(Date.now() / 1000) + seconds,
    }
    // URL-safe but padded: the upload client cannot read a policy without its padding.
    const encoded = Buffer.from(JSON.stringify(policy))
      .toString('base64')
      .replaceAll('+', '-')
      .replaceAll('/', '_')
    return `${accessKey}:${this.sign(encoded)}:${encoded}`
  }

  private sign(text: string): string {
    return createHmac('sha256', this.secretKey).update(text).digest('base64url')
  }

  /** Refuses a token that is not ours, too old, or for other keys. */
  checkToken(token: string, key: string): void {
    const [, signature = '', encoded = ''] = token.split(':')
    const expected = Buffer.from(this.sign(encoded))
    const given = Buffer.from(signature)
    if (given.length !== expected.length || !timingSafeEqual(given, expected)) throw badToken()
    const policy = JSON.parse(Buffer.from(encoded, 'base64url').toString()) as Policy
    const prefix = policy.scope.split(':').slice(1).join(':')
    if (policy.deadline * 1000 < Date.now()) throw new ServiceError(401, 'expired token', { status: 401 })
    if (!key.startsWith(prefix)) throw new ServiceError(403, "key doesn't match scope", { status: 403 })
  }

  // ── Writing ───────────────────────────────────────────────────────────────────────────────────────────

  private newFile(): string {
    return join(this.folder, String(++this.count))
  }

  /** Writes a stream to disk as it comes and gives its digests. */
  private async write(source: Readable): Promise<{ file: string; size: number; hash: string; md5: string }> {
    const file = this.newFile()
    const sha = createHash('sha1')
    const md5 = createHash('md5')
    let size = 0
    const measure = new Transform({
      transform(piece: Buffer, _encoding, done) {
        size += piece.length
        if (size > maxSize) return done(new ServiceError(413, 'file too large', { status: 413 }))
        sha.update(piece)
        md5.update(piece)
        done(null, piece)
      },
    })
    try {
      await pipeline(source, measure, createWriteStream(file))
    } catch (error) {
      await rm(file, { force: true })
      throw error
    }
    return { file, size, hash: sha.digest('base64url'), md5: md5.digest('hex') }
  }

  /** Receives a file. It is stored later, because a form may send `key` after the file. */
  async receive(source: Readable, type: string): Promise<StoredObject> {
    const { file, size, hash } = await this.write(source)
    return { file, size, hash, type }
  }

  store(key: string, object: StoredObject): void {
    void this.drop(this.objects.get(key))
    this.objects.set(key, object)
  }

  /** Stores a file that the service makes itself, unless it is there. */
  async ensure(key: string, type: string, content: () => string | Buffer): Promise<void> {
    if (this.find(key)) return
    const object = await this.receive(Readable.from([Buffer.from(content())]), type)
    // Another request may have been faster, and its file may be in use.
    if (this.find(key)) await this.drop(object)
    else this.store(key, object)
  }

  async drop(object: StoredObject | undefined): Promise<void> {
    if (object) await rm(object.file, { force: true })
  }

  // ── Upload in parts ───────────────────────────────────────────────────────────────────────────────────

  startParts(key: string): string {
    const id = randomBytes(12).toString('hex')
    this.uploads.set(id, { key, parts: new Map() })
    return id
  }

  private findUpload(id: string, key: string): PartsUpload {
    const upload = this.uploads.get(id)
    if (!upload || upload.key !== key) throw new ServiceError(612, 'no such uploadId', { status: 612 })
    return upload
  }

  async addPart(id: string, key: string, number: number, source: Readable) {
    const upload = this.findUpload(id, key)
    const { file, hash, md5 } = await this.write(source)
    const before = upload.parts.get(number)
    if (before) await rm(before.file, { force: true })
    upload.parts.set(number, { file, etag: hash })
    return { etag: hash, md5 }
  }

  /** Joins the parts in the order of their numbers. */
  async finishParts(
    id: string,
    key: string,
    wanted: { partNumber: number; etag: string }[],
    type: string,
  ): Promise<StoredObject> {
    const { parts } = this.findUpload(id, key)
    const files = [...wanted]
      .sort((one, other) => one.partNumber - other.partNumber)
      .map(({ partNumber, etag }) => {
        const part = parts.get(partNumber)
        if (part?.etag !== etag) throw new ServiceError(400, 'invalid part', { status: 400 })
        return part.file
      })
    async function* joined() {
      for (const file of files) yield* createReadStream(file)
    }
    const object = await this.receive(Readable.from(joined()), type)
    await this.abandonParts(id, key)
    this.store(key, object)
    return object
  }

  async abandonParts(id: string, key: string): Promise<void> {
    const upload = this.findUpload(id, key)
    this.uploads.delete(id)
    await Promise.all([...upload.parts.values()].map(({ file }) => rm(file, { force: true })))
  }

  // ── Reading ───────────────────────────────────────────────────────────────────────────────────────────

  find(key: string): StoredObject | undefined {
    return this.objects.get(key)
  }

  /** Returns the picture scaled down to `width` pixels, cached. Other files are returned unchanged. */
  async picture(original: StoredObject, width: number): Promise<StoredObject> {
    const name = `${original.hash} ${width}`
    const made = this.pictures.get(name) ?? resizePicture(original, this.newFile(), width)
    this.pictures.set(name, made)
    return (await made) ?? original
  }
}
