import { randomUUID } from 'node:crypto'
import { createReadStream, statSync } from 'node:fs'
import { extname, join, normalize, sep } from 'node:path'
import { Readable } from 'node:stream'

const types: Record<string, string> = {
  '.css': 'text/css; charset=utf-8',
  '.gif': 'image/gif',
  '.html': 'text/html; charset=utf-8',
  '.ico': 'image/x-icon',
  '.jpg': 'image/jpeg',
  '.js': 'text/javascript; charset=utf-8',
  '.json': 'application/json',
  '.mjs': 'text/javascript; charset=utf-8',
  '.mp3': 'audio/mpeg',
  '.mp4': 'video/mp4',
  '.png': 'image/png',
  '.svg': 'image/svg+xml',
  '.wasm': 'application/wasm',
  '.webm': 'video/webm',
  '.webp': 'image/webp',
  '.woff2': 'font/woff2',
}

export interface ServedFolder {
  /** The program's folder. URL paths are relative to it. */
  root: string
  /** The only part of it that pages may read, such as "out/renderer". */
  folder: string
}

interface FileRequest {
  method: string
  pathname: string
  header(name: 'range' | 'if-none-match'): string | null | undefined
}

interface FileResponse {
  status: number
  headers?: Record<string, string>
  body?: Readable
}

/** Files outside the served folder that the user has chosen, by their URL paths, which nobody can guess. */
const chosenFiles = new Map<string, ChosenFile>()

/** `path` may change to that of a copy. */
export interface ChosenFile {
  path: string
}

/** Returns the URL path at which our pages can read this file, in parts too, until the program ends. */
export function serveChosenFile(file: ChosenFile): string {
  const pathname = `/chosen/${randomUUID()}`
  chosenFiles.set(pathname, file)
  return pathname
}

type PageAnswer = (argument: string) => Promise<{ type: string; content: Uint8Array }>

const answers = new Map<string, PageAnswer>()

/** Answers our pages' requests for `/name/argument`. If the answer is rejected, they get a 404. */
export const answerPages = (name: string, answer: PageAnswer) => void answers.set(name, answer)

/** Answers a request of a page. Both shells serve their pages with this. */
export async function answerPage(served: ServedFolder, request: FileRequest): Promise<FileResponse> {
  const [, name = '', argument = ''] = request.pathname.split('/')
  const answer = answers.get(name)
  if (!answer) return servePageFile(served, request)
  try {
    const { type, content } = await answer(decodeURIComponent(argument))
    const headers = { 'content-type': type, 'cache-control': 'max-age=86400' }
    return { status: 200, headers, body: Readable.from([content]) }
  } catch (error) {
    console.error(`[${name}]`, error)
    return { status: 404 }
  }
}

/** One of the program's files. */
function servePageFile(served: ServedFolder, { method, pathname, header }: FileRequest): FileResponse {
  if (method !== 'GET' && method !== 'HEAD') return { status: 405 }
  const file = chosenFiles.get(pathname)?.path ?? fileForPath(served, pathname)
  const found = file === undefined ? undefined : statFile(file)
  if (!file || !found?.isFile()) return { status: 404 }

  // Pages revalidate each time, so the browser may keep its compiled form of an unchanged file.
  const etag = `"${found.size.toString(36)}-${found.mtimeMs.toString(36)}"`
  if (header('if-none-match') === etag) return { status: 304 }
  const [start, end] = requestedRange(header('range'), found.size)
  if (found.size > 0 && end < start) return { status: 416 }
  const partial = end - start + 1 < found.size
  return {
    status: partial ? 206 : 200,
    headers: {
      'content-type': types[extname(file).toLowerCase()] ?? 'application/octet-stream',
      'content-length': String(end - start + 1),
      'accept-ranges': 'bytes',
      'cache-control': 'no-cache',
      etag,
      ...(partial && { 'content-range': `bytes ${start}-${end}/${found.size}` }),
    },
    body: method === 'HEAD' || found.size === 0 ? undefined : createReadStream(file, { start, end }),
  }
}

function statFile(file: string) {
  try {
    return statSync(file)
  } catch {
    return undefined
  }
}

/** Maps a URL path to a file. Returns undefined for anything outside the served folder or hidden in it. */
function fileForPath({ root, folder }: ServedFolder, pathname: string): string | undefined {
  let file: string
  try {
    file = join(root, normalize(decodeURIComponent(pathname)))
  } catch {
    return undefined
  }
  const base = join(root, folder, sep)
  if (!file.startsWith(base) || file.includes('\0')) return undefined
  const parts = file.slice(base.length).split(sep)
  return parts.some(part => part.startsWith('.')) ? undefined : file
}

/** Media elements ask for byte ranges when the user seeks. */
function requestedRange(header: string | null | undefined, size: number): [start: number, end: number] {
  const [, from, to] = /^bytes=(\d*)-(\d*)$/.exec(header ?? '') ?? []
  if (size === 0) return [0, -1]
  if (from) return [Math.min(Number(from), size - 1), to ? Math.min(Number(to), size - 1) : size - 1]
  if (to) return [Math.max(size - Number(to), 0), size - 1]
  return [0, size - 1]
}
