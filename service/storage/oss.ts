/*
 * Answers uploads that name their object in the path and carry their token in a header. Every
 * request first passes the token check for its key; then the method and the query choose between
 * starting a multipart upload, adding, joining or dropping its parts, and storing a whole object.
 * The storage does the work and keeps the open uploads between requests, while this code turns the
 * results into ETag headers and XML.
 */
import type { IncomingMessage, ServerResponse } from 'node:http'
import { decodePart, type Address } from '../core/address'
import { ServiceError } from '../core/errors'
import { readBody } from '../core/http'
import type { Storage } from './storage'

const type = 'application/octet-stream'

/** The storage's second protocol, for holders of temporary credentials: whole objects and multipart uploads. */
export async function answerOss(
  storage: Storage,
  request: IncomingMessage,
  response: ServerResponse,
  { path, query }: Address,
): Promise<void> {
  const { method, headers } = request
  const key = decodePart(path.slice(1))
  storage.checkToken(String(headers['x-oss-security-token'] ?? ''), key)
  const uploadId = query.get('uploadId')

  function reply(status: number, { etag = '', xml = '' } = {}): void {
    response.writeHead(status, { 'Content-Type': 'application/xml', ...(etag && { ETag: `"${etag}"` }) })
    response.end(xml)
  }

  if (method === 'POST' && query.has('uploads')) {
    const id = `<UploadId>${storage.startParts(key)}</UploadId>`
    reply(200, { xml: `<InitiateMultipartUploadResult>${id}</InitiateMultipartUploadResult>` })
  } else if (method === 'PUT' && uploadId) {
    reply(200, await storage.addPart(uploadId, key, Number(query.get('partNumber')), request))
  } else if (method === 'POST' && uploadId) {
    const parts = listedParts((await readBody(request)).toString())
    const { hash } = await storage.finishParts(uploadId, key, parts, type)
    reply(200, { etag: hash, xml: '<CompleteMultipartUploadResult/>' })
  } else if (method === 'DELETE' && uploadId) {
    await storage.abandonParts(uploadId, key)
    reply(204)
  } else if (method === 'PUT') {
    // Reached only without an `uploadId`; tested earlier, this case would store a single part as
    // the whole object.
    const object = await storage.receive(request, type)
    storage.store(key, object)
    reply(200, { etag: object.hash })
  } else {
    throw new ServiceError(405, 'method not allowed', { status: 405 })
  }
}

/**
 * Quotes around an ETag are dropped, since `reply` adds them and the storage compares bare hashes:
 * `"abc"` becomes `abc`.
 */
const listedParts = (xml: string) =>
  [...xml.matchAll(/<PartNumber>(\d+)<\/PartNumber>\s*<ETag>"?([^<"]+)/g)].map(([, number, etag]) => ({
    partNumber: Number(number),
    etag: etag!,
  }))
