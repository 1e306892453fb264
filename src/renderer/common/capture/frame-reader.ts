// Chromium lets a page hold only two frames of a camera, over all of its tracks. If a track ends or its reader is
// cancelled during a read, a frame on its way is never delivered and counts until it is garbage collected: after
// two of those, the camera stays dark. So a camera is read through a clone, which ends between two reads.
import { trackStream } from './track-reader'

/** How long the last read may take. A camera that gives no picture never answers it. */
const lastReadTimeout = 1000

const cameras = new WeakSet<MediaStreamTrack>()
/** Each resolves at once if its clone is still needed, and otherwise when that has ended. */
const releases = new Set<() => Promise<void>>()

/** Opens a camera once the clones of stopped tracks have ended, since they would fix its format. */
export async function openCamera(open: () => Promise<MediaStreamTrack>): Promise<MediaStreamTrack> {
  await Promise.all([...releases].map(release => release()))
  const track = await open()
  cameras.add(track)
  return track
}

/**
 * Hands over the track's latest frames, one after the other, until the returned function is called or the track
 * ends. Each is closed afterwards. It goes on while the window is minimised.
 */
export function readFrames(
  track: MediaStreamTrack,
  onFrame: (frame: VideoFrame) => Promise<void> | void,
): () => void {
  const clone = cameras.has(track) ? track.clone() : undefined
  const reader = trackStream<VideoFrame>(clone ?? track, 1).getReader()
  let isStopped = false
  const isOver = () => isStopped || track.readyState === 'ended'

  async function read(): Promise<void> {
    while (!isOver()) {
      const { value: frame } = await reader.read()
      if (!frame) return
      try {
        if (!isOver()) await onFrame(frame)
      } finally {
        frame.close()
      }
    }
  }

  function close(): void {
    reader.cancel().catch(() => {})
    clone?.stop()
    releases.delete(release)
  }

  async function release(): Promise<void> {
    if (!isOver()) return
    const timer = setTimeout(close, clone ? lastReadTimeout : 0)
    await reading
    clearTimeout(timer)
  }

  const reading = read()
    .catch((error: unknown) => console.error('[readFrames] exception:%s', error))
    .finally(close)
  if (clone) releases.add(release)

  return () => {
    isStopped = true
    void release()
  }
}
