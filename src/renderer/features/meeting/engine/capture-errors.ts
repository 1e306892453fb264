/*
 * Picks the engine's error code for a failed capture from the device and the name of the browser's
 * exception.
 */
import { EngineError, type EngineErrorCode } from './engine-types'

export type ReportError = (code: EngineErrorCode, error: unknown) => void

/** The code for a capture that could not be started. */
export function captureErrorCode(
  device: 'microphone' | 'camera' | 'screen',
  error: unknown,
): EngineErrorCode {
  if (device === 'screen') return EngineError.screen
  const name = error instanceof Error ? error.name : ''
  // For a camera, `NotAllowedError` gives `cameraDenied`, while `NotFoundError` falls through to
  // plain `camera`.
  if (name === 'NotAllowedError') return EngineError[`${device}Denied`]
  return name === 'NotReadableError' ? EngineError[`${device}Busy`] : EngineError[device]
}
