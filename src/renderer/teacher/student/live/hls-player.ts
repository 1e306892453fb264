/*
 * Plays a stream through hls.js where that is supported, and otherwise gives the address to an
 * element that can play HLS natively. Both ways share one retry timer, so a new failure replaces
 * the retry that was pending.
 */
import Hls, { ErrorTypes, Events, type ErrorData } from 'hls.js'

/** Feeds an HLS stream to a media element until `signal` aborts. */
export function supportHLS(element: HTMLMediaElement, url: string, signal: AbortSignal): void {
  let retry: number | undefined
  function retryAfter(milliseconds: number, step: () => void): void {
    window.clearTimeout(retry)
    retry = window.setTimeout(step, milliseconds)
  }
  signal.addEventListener('abort', () => window.clearTimeout(retry))

  if (Hls.isSupported()) {
    const hls = new Hls()
    function handleerror({ fatal, type }: ErrorData): void {
      // The library deals with errors that are not fatal by itself.
      if (!fatal) return
      // From the playlist on, because that may be what has failed.
      if (type === ErrorTypes.NETWORK_ERROR) retryAfter(3000, () => hls.loadSource(url))
      else if (type === ErrorTypes.MEDIA_ERROR) hls.recoverMediaError()
      else hls.destroy()
    }
    hls.on(Events.ERROR, (_event, error) => handleerror(error))
    hls.loadSource(url)
    hls.attachMedia(element)
    signal.addEventListener('abort', () => hls.destroy())
  } else if (element.canPlayType('application/vnd.apple.mpegurl')) {
    const load = () => (element.src = url)
    element.addEventListener('error', () => retryAfter(5000, load), { signal })
    load()
    signal.addEventListener('abort', () => {
      // Removing the attribute alone would not stop the stream. `load()` makes the element drop
      // it.
      element.removeAttribute('src')
      element.load()
    })
  }
}
