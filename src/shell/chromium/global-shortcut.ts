import { readAccelerator, type Keys } from './keyboard'
import { runtime } from './runtime'

interface Shortcut extends Keys {
  action(): void
}

/** Shortcuts must also work with Caps Lock or Num Lock on. */
const locks = [0, 2 /* caps */, 16 /* num */, 18]

const shortcuts = new Map<string, Shortcut>()
const nameOf = ({ modifiers, symbol }: Keys): string => `${modifiers}:${symbol}`

function run(keys: Keys): void {
  shortcuts.get(nameOf(keys))?.action()
}

function find(accelerator: string): Shortcut | undefined {
  const keys = readAccelerator(accelerator)
  return keys && shortcuts.get(nameOf(keys))
}

/**
 * System-wide shortcuts. The X server reports a conflict with another program asynchronously, too late for
 * `register` to return false, so it is only logged.
 */
export const globalShortcut = {
  register(accelerator: string, action: () => void): boolean {
    const keys = readAccelerator(accelerator)
    if (!keys) throw new TypeError(`Error processing argument at index 0: "${accelerator}" is no accelerator`)
    if (shortcuts.has(nameOf(keys))) return false
    shortcuts.set(nameOf(keys), { ...keys, action })
    void runtime()
      .desktop?.grabKeys(keys, locks, () => run(keys))
      .then(held => held || console.warn(`${accelerator} belongs to another program`))
    return true
  },

  isRegistered: (accelerator: string): boolean => find(accelerator) !== undefined,

  unregister(accelerator: string): void {
    const shortcut = find(accelerator)
    if (!shortcut) return
    shortcuts.delete(nameOf(shortcut))
    void runtime().desktop?.releaseKeys(shortcut, locks)
  },

  unregisterAll(): void {
    for (const shortcut of shortcuts.values()) void runtime().desktop?.releaseKeys(shortcut, locks)
    shortcuts.clear()
  },
}

/**
 * A key that a page has seen. The desktop keeps shortcuts from pages, so this one comes from a test, or there
 * is no desktop and the keyboard of our pages is the only one.
 */
export function onPageKey(accelerator: string): void {
  const keys = readAccelerator(accelerator)
  if (keys) run(keys)
}
