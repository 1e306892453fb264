import { readFrames } from '@/renderer/common/capture/frame-reader'
import { FrameCanvas } from './surface'

/** The latest picture of a camera or a screen. It stays while one track replaces another. */
export class VideoSource {
  private readonly frames = new FrameCanvas()
  private stopReading?: () => void

  get picture(): OffscreenCanvas | undefined {
    return this.frames.picture
  }

  play(track: MediaStreamTrack, onFrame?: () => void): void {
    this.stopReading?.()
    if (track.readyState === 'ended') return
    this.stopReading = readFrames(track, async frame => {
      await this.frames.paint(frame)
      onFrame?.()
    })
  }

  clear(): void {
    this.stopReading?.()
    this.frames.clear()
  }
}
