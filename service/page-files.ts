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

/** Where the build puts the service's own pages: beside the built service, or seen from its source. */
const folder = ['../service-pages', '../out/service-pages']
  .map(path => fileURLToPath(new URL(path, import.meta.url)))
  .find(existsSync)

let files: Map<string, PageFile> | undefined

/** The built pages by their address. Read once; a path that isn't listed leads to no file. */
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
