import type { PushFailure, PushProgress } from '@/shared/channels/live-push'
import { startPush } from '../ffmpeg'
import { usageMeter } from './usage'

// The page sends FLV with H.264 and PCM, since the browser has no AAC encoder.
// prettier-ignore
const pushArguments = [
  '-hide_banner', '-loglevel', 'error',
  '-analyzeduration', '200000', '-fpsprobesize', '0', '-f', 'flv', '-i', 'pipe:0',
  '-c:v', 'copy', '-c:a', 'aac', '-b:a', '128k', '-aac_coder', 'fast', '-max_interleave_delta', '500000',
  '-flvflags', 'no_duration_filesize', '-rw_timeout', '5000000', '-f', 'flv',
]

/** A page that was reloaded or hangs never ends its push, and ffmpeg would wait for it for ever. */
const idleTimeout = 15_000

export interface LivePush {
  write: (bytes: Uint8Array) => void
  stop: () => void
  /** With the reason, unless it was stopped. */
  ended: Promise<PushFailure | undefined>
}

/** Pushes an FLV stream to an RTMP address. Throws for any other address. */
export function startLivePush(
  pushUrl: string,
  onProgress: (progress: Omit<PushProgress, 'pushId'>) => void,
): LivePush {
  const usage = usageMeter()
  let failure: PushFailure | undefined

  const ffmpeg = startPush(pushArguments, pushUrl, {
    onProgress: report => onProgress({ ...report, backlog: ffmpeg.backlog(), usage: usage() }),
    onMessage(line) {
      if (line.includes('Server error')) failure = 'refused'
    },
  })

  const idle = setTimeout(() => {
    failure = 'network'
    void ffmpeg.stop()
  }, idleTimeout)

  return {
    write(bytes) {
      idle.refresh()
      ffmpeg.write(bytes)
    },
    stop: () => void ffmpeg.stop(),
    ended: ffmpeg.ended.then(end => {
      clearTimeout(idle)
      if (end === 'not-started') return end
      return failure ?? (end === 'failed' ? 'network' : undefined)
    }),
  }
}
