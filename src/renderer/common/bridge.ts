import type { Bridge } from '@/shared/channels'

declare global {
  interface Window {
    /** Set by the preload; pages import `bridge` from here instead. */
    readonly bridge: Bridge
  }
}

export const bridge: Bridge = window.bridge
