/*
 * Collects the credits for the installed client and puts them into the bundle through a virtual
 * module. `resolveId` and `load` answer for that module, in a build with only a placeholder
 * string, which `renderChunk` replaces by the list that `credits` makes from the finished module
 * graph. `credits` starts from package folders, adds the works that `embedded` names for them, and
 * reads names, makers and licence texts from disk. A second plugin uses the same folder search to
 * compare the main process's bundle with `mainPackages`.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { join, normalize } from 'node:path'
import type { Plugin } from 'vite'
import {
  libuiohookLicence,
  mainPackages,
  nativeModules,
  packageFolder,
  runtimeFiles,
  suppliedFiles,
} from './libraries.ts'

const moduleId = 'virtual:library-credits'
const placeholder = 'library credits'
/**
 * Keys are package names, which `credits` turns into folders. `credit` compares the values with
 * the names of subfolders. If both lists have a package, the entry of `nativeModules` wins.
 */
const copied = { ...runtimeFiles, ...nativeModules }

interface Credit {
  name: string
  author: string
  licence: string
  text: string
}

/** Works inside the prebuilt files of packages. Those that npm has installed too are credited like other packages. */
const embedded: Record<string, { installed?: string; others?: Credit[] }> = {
  'ali-oss': {
    installed: `agentkeepalive base64-js bowser buffer builtin-status-codes copy-to core-js core-util-is dateformat debug escape-html events function-bind get-intrinsic gopd has-symbols hasown humanize-ms ieee754 inherits is-type-of isarray js-base64 merge-descriptors mime ms object-inspect platform process-nextick-args punycode qs querystring readable-stream safe-buffer sax side-channel stream-http string_decoder to-arraybuffer urllib util-deprecate utility xml2js xmlbuilder xtend`,
    others: [
      ...mit(
        'Jordan Harband',
        'available-typed-arrays call-bind define-data-property has-property-descriptors',
      ),
      ...mit('Jordan Harband', 'has-proto has-tostringtag is-arguments is-callable is-generator-function'),
      ...mit('Jordan Harband', 'is-typed-array set-function-length which-typed-array'),
      ...mit('Facebook, Inc.', 'regenerator-runtime'),
      ...mit('Joyent, Inc. and other Node contributors', 'url util'),
      ...mit('J. Ryan Stinnett', 'timers-browserify'),
      ...mit('Raynos', 'for-each'),
    ],
  },
  'mpegts.js': { installed: 'es6-promise events' },
  'hls.js': {
    others: [
      ...mit('Arnout Kazemier', 'eventemitter3'),
      ...apache('Tom Jenkinson', 'url-toolkit'),
      ...apache('vtt.js Contributors', 'vtt.js'),
      ...apache('Streaming Video Technology Alliance', 'common-media-library'),
    ],
  },
  '@vladmandic/face-api': { others: apache('Google LLC', 'TensorFlow.js') },
  'uiohook-napi': {
    others: [
      {
        name: 'libuiohook',
        author: 'Alexander Barker',
        licence: 'LGPL-3.0',
        text: licenceTexts(libuiohookLicence).reverse().join('\n\n\n'),
      },
    ],
  },
}

/**
 * Lists the packages that are part of the installed client, with their licences. The bundled
 * ones are known only after all modules are loaded, so the development server leaves them out.
 */
export function libraryCreditsPlugin(): Plugin {
  return {
    name: 'library-credits',
    // The leading `\0` is Rollup's convention for modules without a file. `load` has to compare
    // with the same prefixed id.
    resolveId: id => (id === moduleId ? `\0${id}` : undefined),
    load(id) {
      if (id !== `\0${moduleId}`) return undefined
      const value = this.environment.mode === 'dev' ? credits([]) : placeholder
      return `export const libraryCredits = ${JSON.stringify(value)}`
    },
    renderChunk(code) {
      // The string may have been given other quotes by the time the chunk is rendered, so all
      // three kinds match.
      const literal = new RegExp(`["'\`]${placeholder}["'\`]`)
      if (!literal.test(code)) return null
      const list = JSON.stringify(credits(bundledPackages(this.getModuleIds())))
      // A function as replacement keeps `$&` or `$1` in a licence text from being read as a
      // pattern.
      return { code: code.replace(literal, () => list), map: null }
    },
  }
}

/** Fails the main process's build if it bundles a package that the list for the credits lacks. */
export const mainPackagesPlugin: Plugin = {
  name: 'main-packages',
  generateBundle() {
    // Nested packages count as themselves, since the search runs up to the last `node_modules` of
    // a path.
    const names = bundledPackages(this.getModuleIds()).map(nameOf)
    const missing = names.filter(name => !mainPackages.includes(name))
    if (missing.length > 0) this.error(`Add to mainPackages in scripts/libraries.ts: ${missing.join(', ')}`)
  },
}

const nameOf = (folder: string): string => folder.replaceAll('\\', '/').split('/node_modules/').at(-1)!

/** The folders of the packages to which these modules belong. */
const bundledPackages = (moduleIds: Iterable<string>): string[] => [
  ...new Set([...moduleIds].flatMap(id => /^[^\0]*\/node_modules\/(?:@[^/]+\/)?[^/]+/.exec(id) ?? [])),
]

function credits(bundled: string[]): Credit[] {
  const installed = [...Object.keys(copied), ...mainPackages].map(packageFolder)
  // Packages without an entry in `embedded` give an empty object, which adds nothing below.
  const carriers = [...bundled, ...installed].map(folder => embedded[nameOf(folder)] ?? {})
  // Goes one level deep: what these packages embed themselves is not looked up.
  const inside = carriers.flatMap(({ installed }) => installed?.split(' ') ?? []).map(packageFolder)
  // One spelling for each path, so that a package that is both bundled and copied is credited
  // once. Two versions in different folders remain two credits.
  const folders = new Set([...bundled, ...installed, ...inside].map(normalize))
  // Compares objects by identity, which works because `embedded` creates them once.
  const others = new Set(carriers.flatMap(({ others }) => others ?? []))
  const all = [...[...folders].map(credit), ...others, ...suppliedFiles().flatMap(suppliedCredits)]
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
  // The author may be a string or an object with a name. `Example Maker <mail> (site)` becomes
  // `Example Maker`.
  const maker = String(author?.name ?? author ?? '').replace(/\s*[<(].*/, '')
  // Copied folders have licences of their own: fonts, character maps, decoders.
  const subfolders = readdirSync(folder, { withFileTypes: true })
    .filter(entry => entry.isDirectory() && copied[name]?.includes(entry.name))
    .map(entry => join(folder, entry.name))
  // The MIT and Apache fallbacks below apply only if neither the package nor its copied folders
  // have a licence file.
  const texts = [folder, ...subfolders].flatMap(licenceTexts)
  // These licences want their texts shipped, which some packages leave out. They are the same for every work.
  if (texts.length === 0 && licence === 'Apache-2.0') texts.push(apacheTerms())
  if (texts.length === 0 && licence === 'MIT') texts.push(mitText(maker))
  return {
    name: name as string,
    author: maker,
    licence,
    text: [...new Set(texts)].join('\n\n\n'),
  }
}

/**
 * Runs while `embedded` is still being filled, as do `mit`, `apache` and their helpers. They must
 * stay function declarations, which are hoisted; a `const` would not be initialised yet.
 */
function licenceTexts(folder: string): string[] {
  return readdirSync(folder, { withFileTypes: true })
    .filter(entry => entry.isFile() && /^licen[sc]e/i.test(entry.name))
    .map(entry => readFileSync(join(folder, entry.name), 'utf8').trim())
}

function apacheTerms(): string {
  return licenceTexts(packageFolder('pdfjs-dist'))[0]!
}

function mitText(maker: string): string {
  const [terms] = /Permission is hereby granted.*/s.exec(licenceTexts(packageFolder('vue'))[0]!)!
  return `Copyright (c) ${maker}\n\n${terms}`
}

function mit(author: string, names: string): Credit[] {
  // `'url util'` becomes two credits with the same author and text.
  return names.split(' ').map(name => ({ name, author, licence: 'MIT', text: mitText(author) }))
}

/**
 * Unlike `mit`, takes a single name and does not split it at spaces.
 */
function apache(author: string, name: string): Credit[] {
  return [{ name, author, licence: 'Apache-2.0', text: apacheTerms() }]
}
