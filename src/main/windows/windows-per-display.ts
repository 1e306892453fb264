import { screen, type Display } from '@/shell'
import type { WindowModule } from './window-module'

/**
 * For a kind of window that covers every display. `moduleFor` is called once for each display, when that is
 * first needed.
 */
export function windowsPerDisplay<Module extends WindowModule<never>>(
  moduleFor: (display: Display) => Module,
) {
  const modules = new Map<number, Module>()
  return {
    /** One module for each connected display, including those plugged in since the last call. */
    connected: (): Module[] =>
      screen.getAllDisplays().map(display => {
        const module = modules.get(display.id) ?? moduleFor(display)
        modules.set(display.id, module)
        return module
      }),
    /** Includes the modules of unplugged displays. */
    all: (): Module[] => [...modules.values()],
    /** Closes all windows; the next call of `connected` starts afresh. */
    close(): void {
      for (const module of modules.values()) module.close()
      modules.clear()
    },
  }
}
