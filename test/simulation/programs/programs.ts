/** The client's and the service's own code, each built into one file, which every computer of a story runs for itself. */
import { existsSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { dirname, extname, join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { Script } from 'node:vm'
import type { Plugin } from 'vite'
import { version } from '../../../package.json'
import { buildIfChanged } from '../../../scripts/build'
import { alias, nodeConfig, pagesConfig, type BuildTarget } from '../../../vite.config'

const root = join(dirname(fileURLToPath(import.meta.url)), '../../..')
const folder = join(root, '.cache/simulation')

/** Nobody sees the pages' styles and icons. */
const noStylesPlugin: Plugin = {
  name: 'no-styles',
  enforce: 'pre',
  resolveId: { filter: { id: /^virtual:icon-sprite$/ }, handler: id => id },
  load: {
    filter: { id: /\.s?css(\?.*)?$|^virtual:icon-sprite$/ },
    handler: id => (id.startsWith('virtual') ? 'export default ""' : ''),
  },
}

const playedModules = readdirSync(join(root, 'test/simulation/played'), { recursive: true, encoding: 'utf8' })

/** Modules that only make pictures, or read them, are replaced by those of the same path in `played`. */
const playedPlugin: Plugin = {
  name: 'played-modules',
  enforce: 'pre',
  resolveId: {
    filter: { id: /^mediasoup-client$/ },
    handler: id => join(root, `test/simulation/played/${id}.ts`),
  },
  load: {
    filter: {
      id: new RegExp(`/src/renderer/(${playedModules.filter(file => extname(file)).join('|')})$`),
    },
    handler: id =>
      readFileSync(id.replace(join(root, 'src/renderer'), join(root, 'test/simulation/played')), 'utf8'),
  },
}

/** The main process gets its shell from the computer on which it runs. */
const shellPlugin: Plugin = {
  name: 'played-shell',
  enforce: 'pre',
  resolveId: {
    filter: { id: /^(@|.*\/src)\/shell$/ },
    handler: () => ({ id: '@/shell', external: true }),
  },
}

/** The installed client has a version of its own, and what others can supply for it. */
const installedPlugin: Plugin = {
  name: 'installed-client',
  enforce: 'pre',
  resolveId: { filter: { id: /^\.\.\/\.\.\/package\.json$/ }, handler: () => '\0manifest' },
  load: {
    filter: { id: /^\0manifest$/ },
    handler: () =>
      `export const name = 'lumora', description = '', version = process.env.LUMORA_VERSION ?? '${version}'`,
  },
  transform: {
    filter: { id: /\/src\/shared\/deployment\.ts$/ },
    handler: code =>
      code
        .replace(/(digitalPen|externalLive): false/g, '$1: true')
        .replace("penSdk: ''", "penSdk: 'pens.node'"),
  },
}

function pageTarget(): BuildTarget {
  const { plugins = [], build, ...config } = pagesConfig()
  const isNeeded = (plugin: unknown) => !['content-policy', 'copy'].includes((plugin as Plugin)?.name)
  return {
    name: 'simulation-page',
    sources: [
      ...['src/renderer', 'src/store', 'service/pages'],
      ...['test/simulation/programs', 'test/simulation/played'],
    ],
    config: {
      ...config,
      resolve: { alias: { ...alias, '@zumer/snapdom': join(root, 'test/simulation/programs/snapdom.ts') } },
      plugins: [noStylesPlugin, playedPlugin, ...plugins.filter(isNeeded)],
      // While it works, the database puts one of its own in the window's place.
      define: { ...config.define, Promise: 'globalThis.Promise' },
      build: {
        ...build,
        outDir: join(folder, 'page'),
        target: 'node20',
        minify: false,
        rolldownOptions: {
          checks: { bundlerTimings: false },
          input: join(root, 'test/simulation/programs/page.ts'),
          output: { format: 'es', codeSplitting: false, entryFileNames: 'program.js' },
        },
      },
    },
  }
}

function nodeTarget(name: string, entry: string, sources: string[], external: string[] = []): BuildTarget {
  const plugins = name === 'main' ? [shellPlugin, installedPlugin] : []
  const config = nodeConfig(entry, join(folder, name), 'cjs', plugins)
  const options = config.build!.rolldownOptions!
  options.external = [...(options.external as string[]), ...external]
  options.output = { format: 'cjs', entryFileNames: 'program.js', codeSplitting: false }
  config.build!.sourcemap = false
  return { name: `simulation-${name}`, sources, config }
}

const targets: BuildTarget[] = [
  pageTarget(),
  nodeTarget('main', 'src/main/main.ts', ['src/main', 'src/store', 'test/simulation/programs']),
  nodeTarget('preload', 'src/preload/preload.ts', ['src/preload']),
  nodeTarget(
    'service',
    'test/simulation/programs/service.ts',
    ['service', 'test/simulation/programs'],
    ['ws', 'selfsigned', 'qrcode'],
  ),
  nodeTarget('addin', 'test/simulation/programs/addin.ts', [
    'stand-ins/addin',
    'stand-ins/osascript',
    'test/simulation/programs',
  ]),
]

export const buildPrograms = (): Promise<void> => buildIfChanged(targets)

/** Runs it. What it exports is undefined for a page. */
export type Program = (globals: Record<string, unknown>) => Promise<unknown>

const loaded = new Map<string, Program>()

/** `globals` hides Node's own from the program; `names` lists them all. */
export function loadProgram(
  name: 'page' | 'main' | 'preload' | 'service' | 'addin',
  names: readonly string[],
): Program {
  let program = loaded.get(name)
  if (!program) loaded.set(name, (program = compile(join(folder, name, 'program.js'), names)))
  return program
}

/** The inner function may declare the same names again. */
function wrap(code: string, names: readonly string[]): string {
  const used = names.filter(name => new RegExp(`(?<![\\w$])${name.replace('$', '\\$')}\\b`).test(code))
  return `(({ ${used.join(', ')} }) => (async () => {${code}\n})())`
}

function compile(file: string, names: readonly string[]): Program {
  const source = wrap(readFileSync(file, 'utf8').replaceAll('import.meta', 'importMeta'), names)
  const cacheFile = `${file}.cache`
  const cachedData = existsSync(cacheFile) ? readFileSync(cacheFile) : undefined
  const script = new Script(source, { filename: file, cachedData })
  const run = script.runInThisContext() as Program
  if (cachedData && !script.cachedDataRejected) return run
  // Once it has run, the cache holds the functions that were needed.
  let isCached = false
  return globals =>
    run(globals).finally(() => {
      if (!isCached) writeFileSync(cacheFile, script.createCachedData())
      isCached = true
    })
}
