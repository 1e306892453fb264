import { onScopeDispose, shallowReactive, type Component } from 'vue'

/** Components of other areas that the actions bar shows when they are due, with the props and events of each. */
export type BarPartName =
  /** A `<bar-tile>` of the interaction menu, mounted with it. `close` closes the menu. */
  | 'laser-pointer'
  /** The same, for the lecture companion. */
  | 'assistant-menu'
  /** The danmu window, while `danmuWindowStatus` is OPENED. */
  | 'lesson-danmus'
  /** The presentations that are open in the presentation program. The bar positions the list. */
  | 'fast-entry'
  /** The meeting's control panel. Gets `visible`, emits `hideControl`. */
  | 'interactive-control'
  /** Before a meeting. Emits `start`, `close` and `set` (a tab of the device settings); exposes `init()`. */
  | 'dialog-live-start'
  | 'dialog-share-tips'
  /** The device settings. Gets `tab` (1 audio, 2 video), emits `close`. */
  | 'setting'
  /** The status strip, the device buttons and the handle's content during a live broadcast. */
  | 'live-stats'
  | 'live-device'
  | 'live-stats-fold'
  /** Gets `streamType`. */
  | 'live-start'
  /** Emits `updatePushLive` with the live's id, and `close`. */
  | 'publish-address'

export const barParts = shallowReactive<Partial<Record<BarPartName, Component>>>({})

/** For a layer: supplies these components until it unmounts. Use `defineAsyncComponent` to load on first use. */
export function provideBarParts(parts: Partial<Record<BarPartName, Component>>): void {
  Object.assign(barParts, parts)
  onScopeDispose(() => {
    for (const name of Object.keys(parts) as BarPartName[]) delete barParts[name]
  })
}
