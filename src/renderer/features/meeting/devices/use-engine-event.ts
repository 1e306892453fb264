import { watch } from 'vue'
import type { EngineEvents } from '../engine/engine-types'
import { trtcEngine } from '../engine/trtc-engine'

/** Listens to the window's engine, whichever that is, until the component unmounts. */
export function useEngineEvent<Name extends keyof EngineEvents>(
  name: Name,
  listener: (...args: EngineEvents[Name]) => void,
): void {
  watch(
    trtcEngine,
    (engine, _previous, onCleanup) => {
      engine?.on(name, listener)
      onCleanup(() => engine?.off(name, listener))
    },
    { immediate: true, flush: 'sync' },
  )
}
