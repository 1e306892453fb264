/*
 * Replaces how a jsdom window's images take their `src`, so that web addresses go through the
 * simulated network and others settle by a timer. Setting `src` ends the image's earlier call,
 * forgets that it had arrived and starts a new load. That load finishes in `settle`, which
 * `complete` then reflects.
 */
import type { DOMWindow } from 'jsdom'
import type { Network } from '../world/network'
import { keepLines } from './canvas'

/** Pictures come over the line, and tell whether they have. jsdom loads none. */
export function loadPictures(window: DOMWindow, network: Network): void {
  const { prototype } = window.HTMLImageElement
  const { get, set } = Object.getOwnPropertyDescriptor(prototype, 'src')!
  const arrived = new WeakSet<HTMLImageElement>()
  const endings = new WeakMap<HTMLImageElement, () => void>()

  function load(image: HTMLImageElement, value: string): void {
    const settle = (type: 'load' | 'error') => {
      // A failed picture counts as arrived too, and is marked before the event, so a handler
      // already reads `complete` as true.
      arrived.add(image)
      image.dispatchEvent(new window.Event(type))
    }
    // A relative address is read back from `image.src`, which has resolved it, so the native
    // setter must run before `load`.
    const url = /^\w+:/.test(value) ? value : image.src
    if (!/^https?:/.test(url)) {
      // From "data:image/png;base64,QUJD" the part after the comma is decoded, and `keepLines`
      // gets "ABC".
      if (/^data:[^,]*;base64,/.test(url)) keepLines(image, atob(url.slice(url.indexOf(',') + 1)))
      return void window.setTimeout(() => settle('load'))
    }
    let status = 0
    const listener = {
      onHead: (reply: { status: number }) => (status = reply.status),
      onData: (piece: Buffer) => keepLines(image, piece.toString()),
      onEnd: () => settle(status < 400 ? 'load' : 'error'),
      onFail: () => settle('error'),
    }
    endings.set(image, network.call({ method: 'GET', url, headers: {} }, listener, false))
  }

  Object.defineProperties(prototype, {
    src: {
      configurable: true,
      enumerable: true,
      get,
      set(this: HTMLImageElement, value: string) {
        endings.get(this)?.()
        arrived.delete(this)
        set!.call(this, value)
        if (value) load(this, value)
      },
    },
    complete: {
      get: function (this: HTMLImageElement) {
        return !this.src || arrived.has(this)
      },
    },
    naturalWidth: { get: () => 1600 },
    naturalHeight: { get: () => 900 },
    decode: { value: () => Promise.resolve() },
  })
}
