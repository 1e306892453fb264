import { PreviewType } from '@/shared/live-engine'
import { onMounted, onScopeDispose, shallowRef, type Ref } from 'vue'
import { guarded } from './guarded'
import { endPreview, fetchLogPath, logConfigOf, startCameraPreview } from './preview-calls'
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

/** The page's reader, from shortly after mounting until the page goes. */
export function useShmReader(onReady: () => void): Readonly<Ref<VarizadaShmReader | undefined>> {
  const reader = shallowRef<VarizadaShmReader>()
  onMounted(async () => {
    reader.value = new VarizadaShmReader({ logFilePath: await fetchLogPath() })
    reader.value.getRtcEngine().setFps(framesPerSecond)
    onReady()
  })
  onScopeDispose(() => reader.value?.destroy())
  return reader
}
