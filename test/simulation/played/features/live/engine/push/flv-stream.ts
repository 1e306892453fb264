import type { StreamHandlers } from '@/renderer/features/live/engine/push/flv-stream'

/** A piece every two seconds, without picture or sound. */
export class FlvStream {
  sentPictures = 0
  private readonly timer: ReturnType<typeof setInterval>

  constructor(_sources: unknown, { onPiece }: StreamHandlers) {
    onPiece(new Uint8Array(1))
    this.timer = setInterval(() => onPiece(new Uint8Array(1)), 2000)
  }

  addPicture(): void {}

  close(): void {
    clearInterval(this.timer)
  }
}
