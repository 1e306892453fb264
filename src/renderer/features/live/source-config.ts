/*
 * Reads and changes the live settings in the store, and derives the encoder's preset from them.
 */
import { LiveStatus, VideoDefinition } from '@/shared/constants'
import type { VideoPreset } from '@/shared/records/live'
import { useStore } from '@/store'
import type { LiveConfig } from '@/store/modules/live'

type SourceName = 'microphone' | 'speaker' | 'camera' | 'screen'

export const liveConfig = () => useStore().state.live.varizadaConfig

export const isLiving = (): boolean => useStore().state.live.liveParams.liveStatus === LiveStatus.LIVING

/** Changes one source's settings. While a live runs, their copy in `liveParams` follows. */
export function changeSource<Name extends SourceName>(
  name: Name,
  changes: Partial<LiveConfig[Name]>,
  living = isLiving(),
): void {
  const { dispatch } = useStore()
  // Merged with the current settings, so a partial change keeps the source's other values in both
  // dispatches.
  const source = { [name]: { ...liveConfig()[name], ...changes } }
  dispatch('live/setVarizadaConfig', source)
  if (living) dispatch('live/setLiveParams', source)
}

/** The chosen quality, as the encoder takes it. */
export function encoderPreset(): VideoPreset {
  const { videoEncoder, useWebGL } = liveConfig()
  // A quality without an entry falls back to `Smooth`.
  const preset = VideoDefinition[videoEncoder] ?? VideoDefinition.Smooth
  // Hardware encoding is off only for an explicit `false`; an unset value leaves it on.
  return { ...preset, useHardwareEncoder: useWebGL !== false }
}
