import { readdirSync, readFileSync } from 'node:fs'
import { join, normalize } from 'node:path'
import type { Plugin } from 'vite'
import { mainPackages, nativeModules, packageFolder, runtimeFiles, suppliedFiles } from './libraries.ts'

const moduleId = 'virtual:library-credits'
const placeholder = 'library credits'
const copied = { ...runtimeFiles, ...nativeModules }

/**
 * Lists the packages that are part of the installed client, with their licences. The bundled
 * ones are known only after all modules are loaded, so the development server leaves them out.
 */
export function libraryCreditsPlugin(): Plugin {
  return {
    name: 'library-credits',
    resolveId: id => (id === moduleId ? `\0${id}` : undefined),
    load(id) {
      if (id !== `\0${moduleId}`) return undefined
      const value = this.environment.mode === 'dev' ? credits([]) : placeholder
      return `export const libraryCredits = ${JSON.stringify(value)}`
    },
    renderChunk(code) {
      const literal = new RegExp(`["'\`]${placeholder}["'\`]`)
      if (!literal.test(code)) return null
      const list = JSON.stringify(credits(bundledPackages(this.getModuleIds())))
      return { code: code.replace(literal, () => list), map: null }
    },
  }
}

/** Fails the main process's build if it bundles a package that the list for the credits lacks. */
export const mainPackagesPlugin: Plugin = {
  name: 'main-packages',
  generateBundle() {
    const names = bundledPackages(this.getModuleIds()).map(folder => folder.split('/node_modules/').at(-1)!)
    const missing = names.filter(name => !mainPackages.includes(name))
    if (missing.length > 0) this.error(`Add to mainPackages in scripts/libraries.ts: ${missing.join(', ')}`)
  },
}

/** The folders of the packages to which these modules belong. */
const bundledPackages = (moduleIds: Iterable<string>): string[] => [
  ...new Set([...moduleIds].flatMap(id => /^[^\0]*\/node_modules\/(?:@[^/]+\/)?[^/]+/.exec(id) ?? [])),
]

function credits(bundled: string[]) {
  const installed = [...Object.keys(copied), ...mainPackages].map(packageFolder)
  const folders = new Set([...bundled, ...installed].map(normalize))
  const all = [...[...folders].map(credit), ...suppliedFiles().flatMap(suppliedCredits)]
  return all.sort((a, b) => a.name.localeCompare(b.name, 'en'))
}

/** What the packager supplies is credited by its licence: `LICENSE.ffmpeg` is that of ffmpeg. */
const suppliedCredits = (folder: string) =>
  readdirSync(folder)
    .filter(file => file.startsWith('LICENSE.'))
    .map(file => {
      const text = readFileSync(join(folder, file), 'utf8').trim()
      return { name: file.slice('LICENSE.'.length), author: '', licence: '', text }
    })

function credit(folder: string) {
  const { name, author, licenses, ...manifest } = JSON.parse(
    readFileSync(join(folder, 'package.json'), 'utf8'),
  )
  const licence: string = manifest.license ?? licenses?.[0]?.type ?? ''
  const maker = String(author?.name ?? author ?? '').replace(/\s*[<(].*/, '')
  // Copied folders have licences of their own: fonts, character maps, decoders.
  const subfolders = readdirSync(folder, { withFileTypes: true })
    .filter(entry => entry.isDirectory() && copied[name]?.includes(entry.name))
    .map(entry => join(folder, entry.name))
  const texts = [folder, ...subfolders].flatMap(licenceTexts)
  // These licences want their texts shipped, which some packages leave out. They are the same for every work.
  if (texts.length === 0 && licence === 'Apache-2.0') texts.push(...licenceTexts(packageFolder('pdfjs-dist')))
  if (texts.length === 0 && licence === 'MIT') texts.push(`Copyright (c) ${maker}\n\n${mitTerms()}`)
  return {
    name: name as string,
    author: maker,
    licence,
    text: [...new Set(texts)].join('\n\n\n'),
  }
}

const licenceTexts = (folder: string): string[] =>
  readdirSync(folder, { withFileTypes: true })
    .filter(entry => entry.isFile() && /^licen[sc]e/i.test(entry.name))
    .map(entry => readFileSync(join(folder, entry.name), 'utf8').trim())

const mitTerms = () => /Permission is hereby granted.*/s.exec(licenceTexts(packageFolder('vue'))[0]!)![0]
