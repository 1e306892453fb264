import vue from '@vitejs/plugin-vue'
import { readdirSync } from 'node:fs'
import { builtinModules } from 'node:module'
import { dirname, resolve } from 'node:path'
import { fileURLToPath } from 'node:url'
import elementPlus from 'unplugin-element-plus/vite'
import type { InlineConfig, Plugin } from 'vite'
import { iconsPlugin } from './scripts/icons.ts'
import { libraryCreditsPlugin } from './scripts/library-credits.ts'

const root = dirname(fileURLToPath(import.meta.url))
const at = (path: string) => resolve(root, path)
const alias = { '@': at('src') }
/** How long plug-ins took interests nobody who starts the client. */
const checks = { bundlerTimings: false }
const builtins = [...builtinModules, /^node:/]

// One policy for all pages. Pictures, films and calls go to the service and its storage, code never comes
// from there.
const contentPolicy = [
  "default-src 'self'",
  "script-src 'self' 'wasm-unsafe-eval'",
  "style-src 'self' 'unsafe-inline'",
  "img-src 'self' https: data: blob:",
  "media-src 'self' https: data: blob:",
  "font-src 'self' data:",
  "connect-src 'self' https: wss: data: blob:",
  "worker-src 'self' blob:",
  'frame-src https:',
  "object-src 'none'",
  "base-uri 'none'",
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
function pageEntries(parent: string): Record<string, string> {
  const names = readdirSync(at(parent), { recursive: true, encoding: 'utf8' })
    .filter(path => /^[^/\\]+[/\\]index\.html$/.test(path))
    .map(path => dirname(path))
  return Object.fromEntries(names.map(name => [name, at(`${parent}/${name}/index.html`)]))
}

/** With `developer` the pages have what only developers open, such as the gallery. The product has not. */
export function pagesConfig({ developer = false } = {}): InlineConfig {
  return {
    configFile: false,
    root: at('src/renderer'),
    base: './',
    publicDir: false,
    cacheDir: at('.cache/vite'),
    resolve: { alias },
    define: { 'import.meta.env.VITE_DEVELOPER': JSON.stringify(developer) },
    // The kit's style sheets come along with each component that a page imports from 'element-plus'.
    plugins: [vue(), elementPlus({}), iconsPlugin(), libraryCreditsPlugin(), policyPlugin],
    build: {
      outDir: at('out/renderer'),
      emptyOutDir: true,
      target: 'chrome130',
      chunkSizeWarningLimit: 2000,
      rolldownOptions: { checks, input: pageEntries('src/renderer') },
    },
    logLevel: 'warn',
  }
}

/** The stand-in service's own pages, for any browser: the phone, the console and what stands in for the web. */
function servicePagesConfig(): InlineConfig {
  return {
    configFile: false,
    root: at('service/pages'),
    base: './',
    cacheDir: at('.cache/vite'),
    resolve: { alias },
    plugins: [vue()],
    build: {
      outDir: at('out/service-pages'),
      emptyOutDir: true,
      rolldownOptions: { checks, input: pageEntries('service/pages') },
    },
    logLevel: 'warn',
  }
}

/** Code that runs on Node: the main process, the preload and the stand-in service, each one file. */
export function nodeConfig(entry: string, outDir: string, format: 'es' | 'cjs'): InlineConfig {
  return {
    configFile: false,
    root,
    publicDir: false,
    resolve: { alias },
    ssr: { noExternal: true, external: ['electron'] },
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
        output: { format, entryFileNames: format === 'cjs' ? '[name].cjs' : '[name].js' },
      },
    },
    logLevel: 'warn',
  }
}

export const buildConfigs = (options: { developer: boolean }): InlineConfig[] => [
  pagesConfig(options),
  nodeConfig('src/main/main.ts', 'out/main', 'es'),
  nodeConfig('src/preload/preload.ts', 'out/preload', 'cjs'),
  nodeConfig('service/main.ts', 'out/service', 'es'),
  servicePagesConfig(),
]

export { alias }
