/*
 * Takes files in and gives them out over HTTP, choosing by the host of the address. Uploads come
 * as one form or as numbered parts and are answered in JSON; downloads need no token and are
 * streamed from disk, scaled down or cut to a range if asked. What has to outlast a request, such
 * as an open multipart upload, is kept by the storage.
 */
import { Busboy, type BusboyHeaders } from '@fastify/busboy'
import { createReadStream } from 'node:fs'
import type { IncomingMessage, ServerResponse } from 'node:http'
import { pipeline } from 'node:stream/promises'
import { decodePart, hosts, type Address } from '../core/address'
import { ServiceError } from '../core/errors'
import { parseBody, readBody } from '../core/http'
import type { Storage, StoredObject } from './storage'

/** Serves the object storage's upload host and its public download host. */
export async function answerStorage(
  storage: Storage,
  request: IncomingMessage,
  response: ServerResponse,
  address: Address,
): Promise<void> {
  // Any origin may upload with a token, and draw stored pictures on a canvas. The client's pages already have CORS
  // headers with credentials.
  if (!response.hasHeader('Access-Control-Allow-Origin'))
    response.setHeader('Access-Control-Allow-Origin', '*')
  if (address.host === hosts.files) return serveFile(storage, request, response, address)
  // The success header is written only after the upload has finished, so a failure can still be
  // answered with its own status.
  const reply = await upload(storage, request, address.path)
  response.writeHead(200, { 'Content-Type': 'application/json' })
  response.end(JSON.stringify(reply))
}

/**
 * Captures the encoded key, then the upload id and the part number where present:
 * `/buckets/b/objects/YQ/uploads/id1/2` gives `YQ`, `id1` and `2`.
 */
const partsPath = /^\/buckets\/[^/]+\/objects\/([^/]+)\/uploads(?:\/([^/]+)(?:\/(\d+))?)?$/

/** The upload protocol of the storage's own client: a form for small files, numbered parts for large ones. */
async function upload(storage: Storage, request: IncomingMessage, path: string): Promise<unknown> {
  const { method, headers } = request
  if (method === 'GET') return {}
  const parts = partsPath.exec(path)
  if (!parts) return uploadForm(storage, request)

  const [, encodedKey = '', id, number] = parts
  const key = Buffer.from(encodedKey, 'base64url').toString()
  // Checked before any part is touched, and against the decoded key, because the token's prefix is
  // compared with that. A missing header counts as an empty token and is refused with 401.
  storage.checkToken(headers.authorization?.replace(/^UpToken /, '') ?? '', key)
  if (method === 'POST' && !id) {
    return { uploadId: storage.startParts(key), expireAt: Math.floor(Date.now() / 1000) + 7 * 24 * 3600 }
  }
  if (method === 'PUT' && id && number) return storage.addPart(id, key, Number(number), request)
  // This resolves to undefined, so the answer has an empty body.
  if (method === 'DELETE' && id) return storage.abandonParts(id, key)
  if (method === 'POST' && id) {
    const wanted = parseBody(await readBody(request)) as {
      parts: { partNumber: number; etag: string }[]
      fname?: string
      mimeType?: string
    }
    const type = wanted.mimeType ?? typeOf(wanted.fname || key)
    const { hash } = await storage.finishParts(id, key, wanted.parts ?? [], type)
    return { key, hash }
  }
  throw new ServiceError(405, 'method not allowed', { status: 405 })
}

/**
 * The token is checked only after the file is on disk, since `key` and `token` may follow the file
 * in the form. Until `store` is called, the received object belongs to this function, which has to
 * drop it if the token is refused.
 */
async function uploadForm(storage: Storage, request: IncomingMessage): Promise<unknown> {
  const fields = new Map<string, string>()
  let file: Promise<StoredObject> | undefined
  let name = ''
  const form = new Busboy({ headers: request.headers as BusboyHeaders })
  form.on('field', (field: string, value: string) => fields.set(field, value))
  form.on('file', (_field, stream, filename, _encoding, type) => {
    name = filename
    // Writing starts while the form is still being read; waiting here is impossible, so the
    // promise is kept for later. The general binary type says nothing about the content, so the
    // file's extension decides instead.
    file = storage.receive(stream, /^application\/octet-stream$/.test(type) ? typeOf(filename) : type)
    file.catch(() => stream.resume()) // the failure is reported below, once the form has been read
  })
  await pipeline(request, form)
  const object = await file
  if (!object) throw new ServiceError(400, 'no file', { status: 400 })
  const key = fields.get('key') ?? name
  try {
    storage.checkToken(fields.get('token') ?? '', key)
  } catch (error) {
    await storage.drop(object)
    throw error
  }
  storage.store(key, object)
  return { key, hash: object.hash }
}

const types: Record<string, string> = {
  jpg: 'image/jpeg',
  jpeg: 'image/jpeg',
  png: 'image/png',
  gif: 'image/gif',
  webp: 'image/webp',
  svg: 'image/svg+xml',
  bmp: 'image/bmp',
  mp3: 'audio/mpeg',
  mp4: 'video/mp4',
  webm: 'video/webm',
  pdf: 'application/pdf',
  json: 'application/json',
}

/**
 * A name without a dot is looked up whole, because `lastIndexOf` gives -1 and the slice then
 * starts at 0. Unknown extensions fall back to the general binary type.
 */
const typeOf = (name: string) =>
  types[name.slice(name.lastIndexOf('.') + 1).toLowerCase()] ?? 'application/octet-stream'

async function serveFile(
  storage: Storage,
  request: IncomingMessage,
  response: ServerResponse,
  { path, query }: Address,
): Promise<void> {
  const original = storage.find(decodePart(path.slice(1)))
  if (!original) throw new ServiceError(404, 'no such key', { status: 404 })
  // The scaling order is a query key without a value, as in `?imageView2/2/w/300`, so the first
  // key is read rather than a named parameter.
  const width = /^imageView2\/\d\/w\/(\d+)/.exec([...query.keys()][0] ?? '')?.[1]
  // The width is kept between 1 and 4096: 0 becomes 1, and 9000 becomes 4096.
  const object = width ? await storage.picture(original, Math.min(Number(width) || 1, 4096)) : original

  const last = object.size - 1
  // Of 10 bytes, `bytes=2-4` gives 2 to 4, `bytes=7-` gives 7 to 9 and `bytes=-3` also gives 7 to
  // 9. Several ranges in one header don't match, and the whole file is sent.
  const [, from = '', to = ''] = /^bytes=(\d*)-(\d*)$/.exec(request.headers.range ?? '') ?? []
  // A range without a beginning asks for the last bytes.
  const start = from ? Number(from) : to ? Math.max(0, object.size - Number(to)) : 0
  const end = from && to ? Math.min(Number(to), last) : last
  const partly = Boolean(from || to)
  // A start beyond the last byte ends up here, such as `bytes=10-` for 10 bytes.
  if (partly && start > end) {
    response.writeHead(416, { 'Content-Range': `bytes */${object.size}` })
    return void response.end()
  }
  response.writeHead(partly ? 206 : 200, {
    'Content-Type': object.type,
    'Content-Length': end - start + 1,
    'Accept-Ranges': 'bytes',
    'Cache-Control': 'public, max-age=86400',
    ETag: `"${object.hash}"`,
    ...(partly && { 'Content-Range': `bytes ${start}-${end}/${object.size}` }),
  })
  // An empty object has an `end` of -1, which a read stream doesn't accept; its length above still
  // comes out as 0.
  if (request.method === 'HEAD' || object.size === 0) return void response.end()
  await pipeline(createReadStream(object.file, { start, end }), response).catch(() => {}) // the client disconnected
}
