import vue from '@vitejs/plugin-vue'
import { existsSync, readdirSync } from 'node:fs'
import { builtinModules } from 'node:module'
import { basename, dirname, resolve } from 'node:path'
import { fileURLToPath } from 'node:url'
import elementPlus from 'unplugin-element-plus/vite'
import type { InlineConfig, Plugin } from 'vite'
import { iconsPlugin } from './scripts/icons.ts'
import { copyPlugin, nativeModules, runtimeFiles } from './scripts/libraries.ts'
import { libraryCreditsPlugin, mainPackagesPlugin } from './scripts/library-credits.ts'
import { standIns } from './scripts/stand-ins.ts'
import { deployment } from './src/shared/deployment.ts'

const root = dirname(fileURLToPath(import.meta.url))
const at = (path: string) => resolve(root, path)
const alias = { '@': at('src') }
/** Keeps plug-in timing warnings out of the output. */
const checks = { bundlerTimings: false }
const builtins = [...builtinModules, /^node:/]
/** In a build, a comment beside a template's root element would stop attributes and listeners from reaching it. */
const vuePlugin = () => vue({ template: { compilerOptions: { comments: false } } })

// One policy for all pages. Images, media, fonts and requests may use the service and its storage; scripts may not.
export const contentPolicy = [
  "default-src 'self'",
  "script-src 'self' 'wasm-unsafe-eval'",
  "style-src 'self' 'unsafe-inline'",
  "img-src 'self' https: data: blob:",
  "media-src 'self' https: data: blob:",
  "font-src 'self' https: data:",
  "connect-src 'self' https: wss: data: blob:",
  "worker-src 'self' blob:",
  // The meeting's page starts its program by a link.
  `frame-src https: ${deployment.tencentMeeting.scheme}`,
  "object-src 'none'",
  "base-uri 'none'",
  "form-action 'none'",
].join('; ')

const policyPlugin: Plugin = {
  name: 'content-policy',
  transformIndexHtml: () => [
    {
      tag: 'meta',
      injectTo: 'head-prepend',
      attrs: { 'http-equiv': 'Content-Security-Policy', content: contentPolicy },
    },
  ],
}

/** A page is a folder with an index.html. */
export function pageEntries(parent: string): Record<string, string> {
  const names = readdirSync(at(parent), { recursive: true, encoding: 'utf8' })
    .filter(path => /^[^/\\]+[/\\]index\.html$/.test(path))
    .map(path => dirname(path))
  return Object.fromEntries(names.map(name => [name, at(`${parent}/${name}/index.html`)]))
}

/** `developer` includes the routes that the product leaves out, such as the gallery. */
export function pagesConfig({ developer = false } = {}): InlineConfig {
  return {
    configFile: false,
    root: at('src/renderer'),
    base: './',
    publicDir: false,
    cacheDir: at('.cache/vite'),
    resolve: { alias },
    define: { 'import.meta.env.VITE_DEVELOPER': JSON.stringify(developer) },
    // `elementPlus` adds the style sheet of each component that a page imports.
    plugins: [
      vuePlugin(),
      elementPlus({}),
      iconsPlugin(),
      libraryCreditsPlugin(),
      policyPlugin,
      copyPlugin(runtimeFiles, 'libraries'),
    ],
    build: {
      outDir: at('out/renderer'),
      emptyOutDir: true,
      target: 'chrome130',
      chunkSizeWarningLimit: 2000,
      rolldownOptions: {
        checks,
        input: pageEntries('src/renderer'),
        // A first page loads faster if what most pages share is one file, not fifty.
        output: { codeSplitting: { groups: [{ name: 'common', minShareCount: 12 }] } },
      },
    },
    logLevel: 'warn',
  }
}

/** A stand-in's own pages, for any browser. */
function standInPagesConfig(folder: string, outDir: string): InlineConfig {
  return {
    configFile: false,
    root: at(folder),
    base: './',
    cacheDir: at('.cache/vite'),
    resolve: { alias },
    plugins: [vuePlugin()],
    build: {
      outDir: at(outDir),
      emptyOutDir: true,
      rolldownOptions: { checks, input: pageEntries(folder) },
    },
    logLevel: 'warn',
  }
}

/** Packages can be read without a source map. Theirs took 30 MB of memory once errors had been logged. */
const unmappedPackagesPlugin: Plugin = {
  name: 'unmapped-packages',
  transform: {
    filter: { id: /node_modules/ },
    handler: code => ({ code, map: { mappings: '' } }),
  },
  // Node takes unmapped lines for the last mapped line above them, which is ours. "A" marks the first as having no source.
  generateBundle(_options, bundle) {
    for (const file of Object.values(bundle)) {
      if (file.type === 'asset' && file.fileName.endsWith('.map'))
        file.source = String(file.source).replace(/(?<=[^;];)(?=;)/g, 'A')
    }
  },
}

/** Code that runs on Node: the main process, the preload and the stand-ins. */
export function nodeConfig(
  entry: string,
  outDir: string,
  format: 'es' | 'cjs',
  plugins: Plugin[] = [],
): InlineConfig {
  return {
    configFile: false,
    root,
    publicDir: false,
    resolve: { alias },
    plugins: [unmappedPackagesPlugin, ...plugins],
    ssr: { noExternal: true, external: ['electron', ...Object.keys(nativeModules)] },
    build: {
      ssr: at(entry),
      outDir: at(outDir),
      emptyOutDir: true,
      target: 'node20',
      minify: false,
      sourcemap: true,
      rolldownOptions: {
        checks,
        external: ['electron', 'bufferutil', 'utf-8-validate', ...builtins],
        output: {
          format,
          entryFileNames: format === 'cjs' ? '[name].cjs' : '[name].js',
          // Node reads every source map as it starts, and the sources are two thirds of them.
          sourcemapExcludeSources: true,
        },
      },
    },
    logLevel: 'warn',
  }
}

export interface BuildTarget {
  name: string
  /** The folders whose changes cause a rebuild, beside `src/shared` and `scripts`. */
  sources: string[]
  config: InlineConfig
}

/** `main.ts` of the folder is built into out/NAME, and its `pages`, if it has any, into out/NAME-pages. */
function standInTargets(folder: string): BuildTarget[] {
  const name = basename(folder)
  const sources = [folder, 'src/shell']
  const program = { name, sources, config: nodeConfig(`${folder}/main.ts`, `out/${name}`, 'es') }
  if (!existsSync(at(`${folder}/pages`))) return [program]
  return [
    program,
    { name: `${name}-pages`, sources, config: standInPagesConfig(`${folder}/pages`, `out/${name}-pages`) },
  ]
}

export const buildTargets = (options: { developer: boolean }): BuildTarget[] => [
  { name: 'pages', sources: ['src/renderer', 'src/store'], config: pagesConfig(options) },
  {
    name: 'main',
    sources: ['src/main', 'src/shell', 'src/store'],
    config: nodeConfig('src/main/main.ts', 'out/main', 'es', [
      copyPlugin(nativeModules, 'node_modules'),
      mainPackagesPlugin,
    ]),
  },
  {
    name: 'preload',
    sources: ['src/preload'],
    config: nodeConfig('src/preload/preload.ts', 'out/preload', 'cjs'),
  },
  ...standIns.flatMap(standInTargets),
]

export { alias }
