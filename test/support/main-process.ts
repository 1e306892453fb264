import type { Sends } from '@/shared/channels'
import { vi } from 'vitest'
import {
  createElectron,
  type ElectronOptions,
  type PageHost,
  type PlayedWindow,
} from '../simulation/electron'

/** The time that vitest's fake timers keep. */
const clock = {
  now: () => Date.now(),
  setTimeout: (action: () => void, milliseconds?: number) => setTimeout(action, milliseconds),
  clearTimeout: (timer: NodeJS.Timeout) => clearTimeout(timer),
  setImmediate: (action: () => void) => setImmediate(action),
}

/** The real windows of a client that has just started, on a played Electron and in virtual time. */
export async function startWindows(options: Partial<ElectronOptions> = {}) {
  const { system = 'win32' } = options
  vi.useFakeTimers()
  vi.stubEnv('LUMORA_PLATFORM', system)
  vi.resetModules()
  const pages = new Map<number, PageHost>()
  const received: { channel: string; message: unknown }[] = []
  const electron = createElectron({
    system,
    clock,
    openPage(host) {
      pages.set(host.windowId, host)
      return { receive: (channel, message) => void received.push({ channel, message }) }
    },
    ...options,
  })
  vi.doMock('@/shell', () => electron.shell)
  const { createLumo } = await import('@/main/lumo')
  const { createMasterStore } = await import('@/store/master')
  const { mainWindow: main } = await import('@/main/windows/main-window')
  const { lazyRegisterModule, registerIndexIPC, registerTeacherIPC } =
    await import('@/main/channels/registrar')
  const { handleQuit } = await import('@/main/quit')
  const lumo = createLumo({ from: undefined, store: createMasterStore(), main, addinQueue: [] })
  registerIndexIPC()
  registerTeacherIPC()
  lazyRegisterModule()
  handleQuit()
  main.create()
  /** Lets so many milliseconds pass. */
  const pass = (milliseconds: number) => vi.advanceTimersByTimeAsync(milliseconds)
  await pass(2000)
  const win = main.win as unknown as PlayedWindow

  /** Sends a message of a page, usually the main window's, and lets it arrive. */
  async function send<C extends keyof Sends>(channel: C, payload?: Sends[C], from = win): Promise<void> {
    pages.get(from.id)!.send(channel, payload)
    await pass(1)
  }
  return { electron, lumo, main, win, pass, send, received }
}

export type StartedWindows = Awaited<ReturnType<typeof startWindows>>
