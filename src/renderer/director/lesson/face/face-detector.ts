import { eventBus } from '@/renderer/common/event-bus'
import type { FaceRequest } from '@/shared/records/face'
import type { FaceModel } from './face-model'

/** Answers the participant views' requests on the bus, one picture at a time. */
export class FaceDetector {
  private readonly queue: FaceRequest[] = []
  private isBusy = false

  constructor(private readonly model: FaceModel) {}

  /** Warms the model up, so that the first face is found without delay. */
  sendFirstImage(): void {
    void this.examine(new ImageData(1, 1), null)
  }

  pushFrame(frame: FaceRequest): void {
    // The picture is taken when its turn comes. On a slow computer, repeated requests would only pile up.
    if (!this.queue.some(({ uid }) => uid === frame.uid)) this.queue.push(frame)
    if (!this.isBusy) this.nextFrame()
  }

  private nextFrame(): void {
    const frame = this.queue.shift()
    if (frame) this.renderVideoFrame(frame)
  }

  private renderVideoFrame(frame: FaceRequest): void {
    const canvas = document.getElementById(`uid-${frame.uid}`)?.querySelector('canvas')
    if (canvas) void this.examine(canvas, { ...frame, dt: Date.now() })
    else this.nextFrame()
  }

  private async examine(picture: HTMLCanvasElement | ImageData, frame: FaceRequest | null): Promise<void> {
    this.isBusy = true
    try {
      const boundingBox = await this.model.detect(picture)
      eventBus.emit('FACE_DETECTION', { command: 'FacePosition', val: { frame, boundingBox, landmarks: [] } })
    } catch (error) {
      console.error('[renderVideoFrame] exception:%s', error)
    }
    this.isBusy = false
    this.nextFrame()
  }
}
