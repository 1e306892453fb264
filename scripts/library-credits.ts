import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Plugin } from 'vite'

const moduleId = 'virtual:library-credits'
const placeholder = 'library credits'

/** Lists the packages whose code is in the pages, with their licences. They are known when all code is read. */
export function libraryCreditsPlugin(): Plugin {
  return {
    name: 'library-credits',
    resolveId: id => (id === moduleId ? `\0${id}` : undefined),
    load: id =>
      id === `\0${moduleId}` ? `export const libraryCredits = ${JSON.stringify(placeholder)}` : undefined,
    renderChunk(code) {
      const literal = new RegExp(`["'\`]${placeholder}["'\`]`)
      if (!literal.test(code)) return null
      const folders = [...this.getModuleIds()].map(id => /^.*\/node_modules\/(@[^/]+\/)?[^/]+/.exec(id)?.[0])
      const credits = [...new Set(folders)].filter(folder => folder !== undefined).map(credit)
      credits.sort((a, b) => a.name.localeCompare(b.name, 'en'))
      return { code: code.replace(literal, () => JSON.stringify(credits)), map: null }
    },
  }
}

function credit(folder: string) {
  const { name, author, license } = JSON.parse(readFileSync(join(folder, 'package.json'), 'utf8'))
  const file = readdirSync(folder).find(file => /^licen[sc]e/i.test(file))
  return {
    name: name as string,
    author: String(author?.name ?? author ?? '').replace(/\s*[<(].*/, ''),
    licence: license as string,
    text: file ? readFileSync(join(folder, file), 'utf8').trim() : '',
  }
}
