/*
 * Holds the log setup and the order of preview calls that two engine wrappers share. The log path
 * is asked for on Windows only; elsewhere it is null, and the log configuration then has no file
 * path.
 */
import { bridge } from '@/renderer/common/bridge'
import { LogLevel, MirrorMode, PreviewType, RenderMode } from '@/shared/live-engine'
import type { LogConfig, PreviewOperations } from './engine-types'

// What the engine's wrapper and the reader's wrapper do alike.

export const fetchLogPath = async () => (bridge.platform === 'win32' ? bridge.invoke('get-log-path') : null)

/** The main process's log path ends with a separator. */
export const logConfigOf = (logFilePath?: string | null): LogConfig => ({
  file_path: logFilePath ? `${logFilePath}varizada` : undefined,
  file_size: 1024,
  level: LogLevel.KLevelInfo,
})

/**
 * Binding comes first because the later calls need its id. A negative id is handed back before
 * anything is started.
 */
export function startCameraPreview(engine: PreviewOperations, view: HTMLElement): number {
  const rendererId = engine.bindLocalVideoView(view)
  if (rendererId < 0) return rendererId
  engine.setLocalRenderMode(rendererId, RenderMode.kScaleToFit, MirrorMode.kVideoMirrorModeEnabled)
  engine.startPreview(rendererId, PreviewType.kPreviewTypeCameraOnly)
  return rendererId
}

/**
 * A missing or zero id means nothing was bound. The result is that of stopping, not of unbinding.
 */
export function endPreview(engine: PreviewOperations, rendererId?: number | null): number {
  if (!rendererId) return -1
  const result = engine.stopPreview(rendererId)
  engine.unBindLocalVideoView(rendererId)
  return result
}
