import type { PushFailure, PushProgress } from '@/shared/channels/live-push'
import { startPush } from '../ffmpeg'
import { usageMeter } from './usage'

// The page sends FLV with H.264 and PCM, since the browser has no AAC encoder.
// prettier-ignore
const pushArguments = [
  '-hide_banner', '-loglevel', 'error',
  '-analyzeduration', '200000', '-fpsprobesize', '0', '-f', 'flv', '-i', 'pipe:0',
  '-c:v', 'copy', '-c:a', 'aac', '-b:a', '128k', '-aac_coder', 'fast', '-max_interleave_delta', '500000',
  '-flvflags', 'no_duration_filesize', '-rw_timeout', '5000000',
  // By itself the system would keep up to 4 MB, which is most of a minute on a slow line.
  '-send_buffer_size', '50000', '-f', 'flv',
]

/** Some 20 seconds of sound: the page holds back pictures long before. It then connects anew, at the present. */
const maxBacklog = 4 * 1024 * 1024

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
    maxBacklog,
    onProgress: report => onProgress({ ...report, usage: usage() }),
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
