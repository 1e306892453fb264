import { startPush, type Ffmpeg } from '../ffmpeg'

// prettier-ignore
const pushArguments = [
  '-y', '-r', '25', '-i', '-', '-vcodec', 'copy', '-acodec', 'aac',
  '-preset', 'ultrafast', '-tune', 'zerolatency', '-pix_fmt', 'yuv420p', '-f', 'flv',
]

/** Pushes the WebM stream that is written to it. The video is copied, the sound encoded as AAC. */
export const startWebmPush = (pushUrl: string): Ffmpeg => startPush(pushArguments, pushUrl)
