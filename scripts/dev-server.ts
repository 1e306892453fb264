/**
 * The pages of `npm run dev`. Each index.html stays at the client's own origin, so the bridge, storage and the
 * service work as usual; its modules come from Vite's development server, with hot replacement.
 */
import { mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join, relative, resolve } from 'node:path'
import { createServer, mergeConfig, type InlineConfig, type Plugin, type ViteDevServer } from 'vite'
import { contentPolicy, pageEntries, pagesConfig } from '../vite.config'
import { buildAll } from './build'
import { freePort } from './launch'
import { copyPackageFiles, runtimeFiles } from './libraries'
import { standIns } from './stand-ins'
import { snapshotBuild } from './snapshot'

/** Replacing a plain module in place would duplicate its state and its injection keys. */
const reloadOnModuleEdit: Plugin = {
  name: 'reload-on-module-edit',
  hotUpdate({ file, modules }) {
    if (!file.endsWith('.ts') || modules.length === 0) return undefined
    this.environment.hot.send({ type: 'full-reload' })
    return []
  },
}

/** Returns the program folder to start the client from. The server ends with this process. */
export async function startDevServer(): Promise<string> {
  await buildAll({ skip: ['pages'] })
  // Vite's build has set this to "production", which would switch off Vue's warnings and hot replacement.
  process.env['NODE_ENV'] = 'development'
  const port = await freePort()
  const origin = `http://127.0.0.1:${port}`
  const server = await createServer(
    mergeConfig(pagesConfig({ developer: true }), {
      base: '/',
      plugins: [reloadOnModuleEdit],
      clearScreen: false,
      dev: { sourcemap: { js: true, css: true } },
      // The scan for dependencies does not see these imports, and one that is found late reloads every page.
      optimizeDeps: { include: ['element-plus/es/components/*/style/css'] },
      server: {
        host: '127.0.0.1',
        port,
        strictPort: true,
        origin,
        cors: { origin: ['http://app.localhost', 'lumora-app://client'] },
        forwardConsole: { unhandledErrors: true, logLevels: ['warn', 'error'] },
      },
    } satisfies InlineConfig),
  )
  await server.listen()
  reportEditsThatNeedRestart(server)

  const program = snapshotBuild()
  const pages = join(program, 'out/renderer')
  rmSync(pages, { recursive: true, force: true })
  copyPackageFiles(runtimeFiles, join(pages, 'libraries'))
  for (const [page, file] of Object.entries(pageEntries('src/renderer'))) {
    mkdirSync(join(pages, page))
    writeFileSync(join(pages, page, 'index.html'), devPage(readFileSync(file, 'utf8'), page, origin))
  }
  return program
}

function devPage(html: string, page: string, origin: string): string {
  const policy = contentPolicy
    .replaceAll("'self'", `'self' ${origin}`)
    .replace('connect-src', `connect-src ${origin.replace('http', 'ws')}`)
  const head = `<head>
    <meta http-equiv="Content-Security-Policy" content="${policy}" />
    <script type="module" src="${origin}/@vite/client"></script>`
  return html.replace(/\b(src|href)="(?=\.\.?\/)/g, `$1="${origin}/${page}/`).replace('<head>', head)
}

/** The main process and the service keep running the code that they were started with. */
function reportEditsThatNeedRestart({ watcher }: ViteDevServer): void {
  const folders = ['src/main', 'src/preload', 'src/shared', 'src/shell', 'src/store', ...standIns].map(
    folder => resolve(folder),
  )
  watcher.add(folders).on('change', file => {
    const isOutsidePages = folders.some(folder => file.startsWith(folder)) || file.endsWith('index.html')
    if (isOutsidePages && !file.endsWith('.test.ts'))
      console.log(`${relative('.', file)} has changed: restart to apply it everywhere.`)
  })
}
