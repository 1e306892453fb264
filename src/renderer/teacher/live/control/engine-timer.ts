import { varizadaLive } from '@/renderer/features/live/engine/varizada-live'

/**
 * A timer that belongs to the window's engine, not to a view: it still fires after the start dialog has handed
 * the live over to the actions bar, but not once the engine is destroyed.
 */
export function afterOnEngine(milliseconds: number, step: () => unknown): void {
  const engine = varizadaLive.value
  setTimeout(() => engine && engine === varizadaLive.value && step(), milliseconds)
}
