import { frameReader } from '@/renderer/common/capture/track-reader'
import { FrameCanvas } from './surface'

/** The latest picture of a camera or a screen. It stays while one track replaces another. */
export class VideoSource {
  private readonly frames = new FrameCanvas()
  private reader?: ReadableStreamDefaultReader<VideoFrame>

  get picture(): OffscreenCanvas | undefined {
    return this.frames.picture
  }

  play(track: MediaStreamTrack, onFrame?: () => void): void {
    this.stopReading()
    if (track.readyState === 'ended') return
    this.reader = frameReader(track)
    this.read(this.reader, onFrame).catch((error: unknown) =>
      console.error('[VideoSource] exception:%s', error),
    )
  }

  clear(): void {
    this.stopReading()
    this.frames.clear()
  }

  private stopReading(): void {
    this.reader?.cancel().catch(() => {})
    this.reader = undefined
  }

  private async read(reader: ReadableStreamDefaultReader<VideoFrame>, onFrame?: () => void): Promise<void> {
    for (;;) {
      const { value: frame } = await reader.read()
      if (reader !== this.reader) return frame?.close()
      if (!frame) return
      onFrame?.()
      await this.frames.paint(frame)
    }
  }
}
