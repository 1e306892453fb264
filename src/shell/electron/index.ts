/*
 * Builds the backend from the real Electron, connecting its `app` to the launcher before anyone
 * else gets it.
 */
import type Electron from 'electron'
import { createRequire } from 'node:module'
import type { Backend } from '../backend'
import { connectToLauncher } from './launcher'
import { pageOrigin, servePages } from './page-protocol'

export function electronBackend(): Backend {
  // Loaded on call because `src/shell/index.ts` imports this module in either shell.
  const electron: typeof Electron = createRequire(import.meta.url)('electron')
  connectToLauncher(electron.app)
  return { electron, pageOrigin, servePages: folder => servePages(electron, folder) }
}
