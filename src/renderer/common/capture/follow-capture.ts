import { watch } from 'vue'

/**
 * Keeps one capture open for the current value of `source`; none while that is false. The previous track is
 * stopped first, and one that opens too late is stopped at once. Returns the function that ends it all.
 */
export function followCapture<Source>(
  source: () => Source | false,
  capture: (source: Source) => Promise<MediaStreamTrack>,
  handlers: { onTrack: (track: MediaStreamTrack) => void; onError: (error: unknown) => void },
): () => void {
  return watch(
    source,
    (current, _previous, onCleanup) => {
      if (current === false) return
      let isStale = false
      let opened: MediaStreamTrack | undefined
      onCleanup(() => {
        isStale = true
        opened?.stop()
      })
      capture(current).then(
        track => (isStale ? track.stop() : handlers.onTrack((opened = track))),
        (error: unknown) => isStale || handlers.onError(error),
      )
    },
    { immediate: true },
  )
}
