import { trackStream } from '@/renderer/common/capture/track-reader'
import { inlineWorker } from '../inline-worker'
import { concat } from './flv'

/** 16-bit stereo sound, and when it ended by the track's own clock, in milliseconds. */
export interface SoundBlock {
  pcm: Uint8Array
  end: number
}

function collectBlocks(): void {
  const blockLength = 120
  onmessage = async ({ data }: MessageEvent<ReadableStream<AudioData>>) => {
    const reader = data.getReader()
    let samples: Uint8Array[] = []
    let length = 0
    for (;;) {
      const { value: piece } = await reader.read()
      if (!piece) return
      const options = { planeIndex: 0, format: 's16' } as const
      const pcm = new Uint8Array(piece.allocationSize(options))
      piece.copyTo(pcm, options)
      samples.push(pcm)
      length += piece.duration / 1000
      if (length >= blockLength) {
        postMessage({ samples, end: (piece.timestamp + piece.duration) / 1000 })
        samples = []
        length = 0
      }
      piece.close()
    }
  }
  onunhandledrejection = ({ reason }) => reportError(reason)
}

/**
 * Reads a track's sound until the returned function is called. It comes in a hundred pieces a second, and a busy
 * page would fall behind and lose some, so a worker collects them.
 */
export function readSound(
  track: MediaStreamTrack,
  onBlock: (block: SoundBlock) => void,
  onError: (error: unknown) => void,
): () => void {
  const worker = inlineWorker(collectBlocks)
  worker.onmessage = ({ data }: MessageEvent<{ samples: Uint8Array[]; end: number }>) =>
    onBlock({ pcm: concat(data.samples), end: data.end })
  worker.onerror = event => {
    event.preventDefault()
    onError(event.message)
  }
  const pieces = trackStream<AudioData>(track, 300)
  worker.postMessage(pieces, [pieces])
  return () => worker.terminate()
}
