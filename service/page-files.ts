import { existsSync, readdirSync, readFileSync, statSync } from 'node:fs'
import { extname, join } from 'node:path'
import { fileURLToPath } from 'node:url'

export interface PageFile {
  body: Buffer
  type: string
}

const types: Record<string, string> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.svg': 'image/svg+xml',
}

/** The built pages, relative to the built service or to this source file. */
const folder = ['../service-pages', '../out/service-pages']
  .map(path => fileURLToPath(new URL(path, import.meta.url)))
  .find(existsSync)

let files: Map<string, PageFile> | undefined

/** The built pages by URL path, read once. Request paths never reach the file system. */
function pageFiles(): Map<string, PageFile> {
  if (files) return files
  files = new Map()
  if (!folder) return files
  for (const name of readdirSync(folder, { recursive: true, encoding: 'utf8' })) {
    const file = join(folder, name)
    if (!statSync(file).isFile()) continue
    const address = `/${name.replaceAll('\\', '/')}`.replace(/\/index\.html$/, '/')
    files.set(address, {
      body: readFileSync(file),
      type: types[extname(name)] ?? 'application/octet-stream',
    })
  }
  return files
}

export const findPageFile = (path: string): PageFile | undefined => pageFiles().get(path)
