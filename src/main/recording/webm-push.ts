import { startPush, type Ffmpeg, type PushReport } from '../ffmpeg'

/** Sound that a busy computer has lost becomes silence, or players would let the rest run ahead of the picture. */
export const fillGaps = ['-af', 'aresample=async=1']

// prettier-ignore
const pushArguments = [
  '-y', '-r', '25', '-i', '-', '-vcodec', 'copy', '-acodec', 'aac', ...fillGaps,
  '-preset', 'ultrafast', '-tune', 'zerolatency', '-pix_fmt', 'yuv420p', '-f', 'flv',
]

/** Pushes the WebM stream that is written to it. The video is copied, the sound encoded as AAC. */
export const startWebmPush = (pushUrl: string, onProgress?: (report: PushReport) => void): Ffmpeg =>
  startPush(pushArguments, pushUrl, { onProgress })
