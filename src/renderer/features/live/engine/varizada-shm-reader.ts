import { bridge } from '@/renderer/common/bridge'
import { PreviewType } from '@/shared/live-engine'
import { guarded } from './guarded'
import { endPreview, logConfigOf, startCameraPreview } from './preview-calls'
import { ShmReaderEngine } from './shared-pictures/shm-reader-engine'

const framesPerSecond = 23

/** Shows the live engine's pictures in a window that has no engine. No exception leaves it. */
export class VarizadaShmReader {
  private readonly rtcEngine: ShmReaderEngine

  constructor({ logFilePath }: { logFilePath?: string | null }) {
    this.rtcEngine = ShmReaderEngine.sharedInstance(logConfigOf(logFilePath))
  }

  getRtcEngine = () => this.rtcEngine

  /** Returns the renderer id; a negative one is a failure. */
  previewCameraView = (view: HTMLElement) =>
    guarded('previewCameraView', () => startCameraPreview(this.rtcEngine, view)) ?? -1

  previewCanvasView = (view: HTMLElement) =>
    guarded('previewCanvasView', () => {
      const rendererId = this.rtcEngine.bindLocalVideoView(view)
      this.rtcEngine.startPreview(rendererId, PreviewType.kPreviewTypeMixedVideo)
      return rendererId
    })

  stopPreview = (rendererId?: number) => guarded('stopPreview', () => endPreview(this.rtcEngine, rendererId))

  destroy = () => guarded('destroy', () => ShmReaderEngine.destroy())
}

export async function openShmReader(): Promise<VarizadaShmReader> {
  const logFilePath = bridge.platform === 'win32' ? await bridge.invoke('get-log-path') : undefined
  const reader = new VarizadaShmReader({ logFilePath })
  reader.getRtcEngine().setFps(framesPerSecond)
  return reader
}
