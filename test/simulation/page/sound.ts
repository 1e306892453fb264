/*
 * Gives a jsdom window media elements and a `MediaSource` that play by simulated time, counting
 * pieces instead of decoding them. An object URL registers a source in `sources`; setting it as an
 * element's `src` links the two in `playing` and opens the source. `play` then runs `advance`,
 * which uses up what `appendBuffer` has counted.
 */
import type { DOMWindow } from 'jsdom'
import type { Timers } from '../world/timers'

/** How long a piece of sound lasts. Each is a sentence or so. */
const pieceLength = 2000

/** Sound that arrives in pieces. It is played as long as there is some, and the element pauses at its end. */
export function addSound(window: DOMWindow, { setTimeout }: Timers): void {
  const { EventTarget, Event, HTMLMediaElement, URL } = window
  const sources = new Map<string, Source>()
  const playing = new WeakMap<HTMLMediaElement, Source>()

  class Source extends EventTarget {
    readyState = 'closed'
    pieces = 0

    open(): void {
      this.readyState = 'open'
      this.dispatchEvent(new Event('sourceopen'))
    }

    addSourceBuffer() {
      const buffer = Object.assign(new EventTarget(), {
        updating: false,
        appendBuffer: () => {
          this.pieces++
          // The buffer stays busy until the timer runs. It is free again before "updateend", so a
          // listener can append the next piece at once.
          buffer.updating = true
          setTimeout(() => {
            buffer.updating = false
            buffer.dispatchEvent(new Event('updateend'))
          })
        },
      })
      return buffer
    }

    endOfStream(): void {
      this.readyState = 'ended'
    }
  }

  function advance(element: HTMLMediaElement, source: Source): void {
    // A pause or another source ends this chain of timers at its next turn.
    if (element.paused || playing.get(element) !== source) return
    // With three pieces and the stream ended, pieces go at 0, 2000 and 4000 ms, and the element
    // pauses at 6000. While the stream is still open, an empty source keeps the element waiting
    // for more.
    if (source.pieces > 0) source.pieces--
    else if (source.readyState === 'ended') return element.pause()
    element.dispatchEvent(new Event('timeupdate'))
    setTimeout(() => advance(element, source), pieceLength)
  }

  const paused = new WeakMap<HTMLMediaElement, boolean>()
  class SoundURL extends URL {
    static override createObjectURL(what: unknown): string {
      // `URL` is the window's own class, taken before it is replaced below, so this does not call
      // itself.
      if (!(what instanceof Source)) return URL.createObjectURL(what as Blob)
      // Sources are not removed from the map, so its size gives a new number each time: 0, then 1.
      const url = `blob:lumora/sound-${sources.size}`
      sources.set(url, what)
      return url
    }
  }
  Object.assign(window, { MediaSource: Source, URL: SoundURL })
  const { get, set } = Object.getOwnPropertyDescriptor(HTMLMediaElement.prototype, 'src')!
  Object.defineProperties(HTMLMediaElement.prototype, {
    src: {
      get,
      set(this: HTMLMediaElement, url: string) {
        set!.call(this, url)
        paused.set(this, true)
        const source = sources.get(url)
        if (!source) return
        playing.set(this, source)
        // Opening waits for a timer, so the page can still add its "sourceopen" listener after
        // setting `src`.
        setTimeout(() => source.open())
      },
    },
    paused: {
      get(this: HTMLMediaElement) {
        return paused.get(this) ?? true
      },
    },
  })
  Object.assign(HTMLMediaElement.prototype, {
    async play(this: HTMLMediaElement) {
      if (!this.paused) return
      paused.set(this, false)
      setTimeout(() => this.dispatchEvent(new Event('play')))
      const source = playing.get(this)
      if (source) advance(this, source)
    },
    pause(this: HTMLMediaElement) {
      if (this.paused) return
      paused.set(this, true)
      setTimeout(() => this.dispatchEvent(new Event('pause')))
    },
  })
}
