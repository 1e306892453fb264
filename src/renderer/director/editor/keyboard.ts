import { useEventListener } from '@vueuse/core'

/** An input field has its own Delete and its own undo. */
const inputFields = 'textarea, input:not([type=file], [type=checkbox], [type=radio])'

export const hasModifier = (event: KeyboardEvent) => event.ctrlKey || event.metaKey

/** Listens to the window's keys, in upper case, unless an input field or a dialog has them. */
export function onEditorKey(listener: (key: string, event: KeyboardEvent) => void): void {
  useEventListener(window, 'keydown', event => {
    if (document.activeElement?.matches(inputFields) || document.querySelector(':modal')) return
    listener(event.key.toUpperCase(), event)
  })
}
