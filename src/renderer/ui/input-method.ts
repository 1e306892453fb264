import { useEventListener } from '@vueuse/core'

/** While a word is being composed, all keys are the input method's: Enter sends nothing, and Escape closes nothing. */
export function leaveKeysToInputMethod(): void {
  useEventListener(window, 'keydown', event => event.isComposing && event.stopImmediatePropagation(), {
    capture: true,
  })
}
