import { setTimeout as wait } from 'node:timers/promises'
import { Browser } from './browser'
import type { ShellCommandLine } from './command-line'
import { Desktop } from './desktop'
import { isWayland } from './desktop-portal'
import { PageServer } from './page-server'
import { programFolder } from './paths'
import { screen } from './screen'

export interface Runtime {
  browser: Browser
  server: PageServer
  /** Undefined without a display; the browser then runs headless. */
  desktop?: Desktop
}

let current: Runtime | undefined

export async function startRuntime(options: {
  profile: string
  commandLine: ShellCommandLine
  acceleration: boolean
  crashDumps: string
  locale: string
}): Promise<Runtime> {
  // The start script sets it for this process. Encoders started from here would work a quarter longer with it.
  delete process.env['MALLOC_MMAP_THRESHOLD_']
  const server = new PageServer(programFolder())
  const display = options.commandLine.hasSwitch('headless') ? undefined : process.env['DISPLAY']
  const scale = Number(options.commandLine.getSwitchValue('force-device-scale-factor'))
  const [serverPort, desktop] = await Promise.all([
    server.listen(),
    display ? Desktop.connect(display, scale) : undefined,
  ])
  if (isWayland()) await desktop?.followClicks()
  await screen.start(desktop?.scale ?? (scale || 1), desktop)
  const browser = new Browser({ ...options, serverPort, desktop })
  // The client is busy right after 'ready', and could not hide the browser's first window in time.
  await Promise.race([browser.hiddenWindow, browser.ended, wait(10_000, undefined, { ref: false })])
  return (current = { browser, server, desktop })
}

/** The browser and desktop that windows and sessions use. Available once the app is ready. */
export function runtime(): Runtime {
  if (!current) throw new Error('Cannot do this before app is ready')
  return current
}
