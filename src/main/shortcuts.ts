import { globalShortcut } from '@/shell'
import { lumo } from './lumo'

/** What presenter remotes send, whichever program has the focus. */
const presenterKeys = {
  'Ctrl+Shift+Alt+F6': 'longTapUp',
  'Ctrl+Shift+Alt+F7': 'longTapDown',
  'Ctrl+Shift+Alt+F8': 'confirm',
  'Ctrl+Shift+Alt+F9': 'longTapConfirm',
}

/** They are held until the client quits. */
export function registerShortcuts(): void {
  for (const [accelerator, key] of Object.entries(presenterKeys)) {
    const isOurs = globalShortcut.register(accelerator, () => {
      lumo.store.dispatch('setKeyCode', key)
      console.log('global keyCode:', key)
    })
    if (!isOurs) console.warn('registration failed:', accelerator)
  }
}
