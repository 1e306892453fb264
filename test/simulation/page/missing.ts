/** What the pages use of a browser and jsdom lacks. Nothing has a size here, and nothing is drawn or heard. */
import type { DOMWindow } from 'jsdom'
import { isVisible, modalMark } from '../people/sight'
import type { Timers } from '../world/timers'
import { addSound } from './sound'
import { drawingOn, emptyWhenSized, encodeLines } from './canvas'

const nothing = () => {}

/**
 * Takes what it's told to watch and reports nothing. `observe` is a field, so that a subclass can
 * put a function of its own there.
 */
class Observer {
  observe: (target: Element) => void = nothing
  unobserve = nothing
  disconnect = nothing
  takeRecords = () => []
}

/** Anything can be read from it, called and set, without effect. */
export const silent: unknown = new Proxy(function () {}, {
  // As a number it is 0, so reckoning with a size read from it works. It must have no `then`: an
  // `await` would take it for a promise and wait for ever, as calling its `then` does nothing.
  get: (_target, name) => (name === Symbol.toPrimitive ? () => 0 : name === 'then' ? undefined : silent),
  // A falsy answer would make an assignment throw in strict code.
  set: () => true,
  apply: () => silent,
  construct: () => silent as object,
})

/**
 * Changes this window's own prototypes, so it has to run before the page's code does. Whatever
 * happens later goes through the page's timers and so follows its clock.
 */
export function addMissing(window: DOMWindow, timers: Timers): void {
  const { Element, HTMLElement, HTMLDialogElement, HTMLMediaElement, HTMLCanvasElement, Event } = window
  const animation = () => {
    // Its promise stays open for good unless `animate` puts another in its place, which it does
    // for an animation that has an end.
    const ended = Object.assign(new window.EventTarget(), {
      ...{ onfinish: null as (() => void) | null, currentTime: 0, playState: 'running' },
      ...{ play: nothing, pause: nothing, cancel: nothing, finish: nothing, reverse: nothing },
      finished: new Promise<void>(nothing),
    })
    return ended
  }
  Object.assign(Element.prototype, {
    scrollIntoView: nothing,
    scrollTo: nothing,
    scrollBy: nothing,
    setPointerCapture: nothing,
    releasePointerCapture: nothing,
    hasPointerCapture: () => false,
    getAnimations: () => [],
    checkVisibility(this: Element) {
      return isVisible(this)
    },
    animate: (_frames: unknown, options: number | { duration?: number }) => {
      const running = animation()
      // With 300 or `{ duration: 300 }` the animation ends after 300 milliseconds, and with no
      // duration as soon as a timer can run. With `Infinity` it doesn't end.
      const duration = typeof options === 'number' ? options : (options?.duration ?? 0)
      if (Number.isFinite(duration))
        running.finished = new Promise<void>(resolve => {
          // `onfinish` is read when the time is up, so a page can still set it after `animate` has
          // returned.
          timers.setTimeout(() => {
            running.onfinish?.()
            running.dispatchEvent(new Event('finish'))
            resolve()
          }, duration)
        })
      return running
    },
  })
  Object.assign(HTMLElement.prototype, { showPopover: nothing, hidePopover: nothing, togglePopover: nothing })
  Object.defineProperty(HTMLElement.prototype, 'offsetParent', {
    // Styles aren't looked at. It is null only for an element with no parent element, so code that
    // takes null for hidden finds the others shown.
    get(this: HTMLElement) {
      return this.parentElement
    },
  })
  Object.defineProperty(HTMLElement.prototype, 'inert', {
    get(this: HTMLElement) {
      // Kept in the attribute alone, so that the property, the markup and selectors agree.
      return this.hasAttribute('inert')
    },
    set(this: HTMLElement, isInert: boolean) {
      this.toggleAttribute('inert', isInert)
    },
  })
  Object.assign(HTMLDialogElement.prototype, {
    show(this: HTMLDialogElement) {
      this.open = true
    },
    showModal(this: HTMLDialogElement) {
      this.open = true
      // The mark tells a modal dialog from one opened with `show`. The replaced `querySelector`
      // below looks for it.
      this.setAttribute(modalMark, '')
    },
    close(this: HTMLDialogElement) {
      // Closing a closed dialog gives no second event.
      if (!this.open) return
      this.open = false
      this.removeAttribute(modalMark)
      // The event comes in a later turn, when the dialog is already closed and its mark gone.
      timers.setTimeout(() => this.dispatchEvent(new Event('close')))
    },
  })
  const { document } = window
  // Bound before the replacement below, which would otherwise call itself without end.
  const find = document.querySelector.bind(document)
  // `dialog:modal` is looked up as a `dialog` with the mark as an attribute.
  document.querySelector = (selector: string) => find(selector.replace(':modal', `[${modalMark}]`))
  Object.assign(HTMLMediaElement.prototype, {
    load: nothing,
    canPlayType: () => 'probably',
    setSinkId: () => Promise.resolve(),
  })
  Object.assign(HTMLCanvasElement.prototype, {
    // The kind of context asked for makes no difference. Each call gives a new drawing with a path
    // of its own, but the lines belong to the canvas and are the same for all its drawings.
    getContext(this: HTMLCanvasElement) {
      return drawingOn(this, silent as object)
    },
    toDataURL(this: HTMLCanvasElement) {
      // With lines at 10 and 20 the address holds `lines:10,20` in base64. The text is plain
      // ASCII, which `btoa` needs.
      return `data:image/png;base64,${btoa(encodeLines(this))}`
    },
    toBlob(this: HTMLCanvasElement, use: (blob: Blob) => void) {
      // Made before the timer starts, so what is drawn in the meantime isn't in the picture.
      const picture = new window.Blob([encodeLines(this)], { type: 'image/png' })
      timers.setTimeout(() => use(picture))
    },
  })
  emptyWhenSized(window)
  window.document.elementFromPoint = () => window.document.body
  const size = { width: 1536, height: 864 }
  // The screen's sides have getters without setters, so assigning to them wouldn't change them.
  for (const [side, value] of Object.entries(size)) Object.defineProperty(window.screen, side, { value })
  for (const kind of ['offset', 'client', 'scroll'])
    Object.defineProperties(HTMLElement.prototype, {
      [`${kind}Width`]: { get: () => size.width },
      [`${kind}Height`]: { get: () => size.height },
    })
  const { width, height } = size
  Object.assign(window.SVGSVGElement.prototype, {
    width: { baseVal: { value: width } },
    height: { baseVal: { value: height } },
  })
  // Every element fills the whole screen from its corner, so positions can't tell two of them
  // apart.
  Element.prototype.getBoundingClientRect = () =>
    ({ x: 0, y: 0, left: 0, top: 0, right: size.width, bottom: size.height, ...size }) as DOMRect
  /** Only tells the timeline that it has room for all its cards: nobody scrolls here. */
  class ResizeObserver extends Observer {
    constructor(private readonly tell: (entries: object[]) => void) {
      super()
    }
    /**
     * Reports once for each call and in a later turn, as the page may not expect an answer while
     * it is still calling.
     */
    override observe = (target: Element) => {
      if (!target.classList.contains('card-timeline')) return
      timers.setTimeout(() => this.tell([{ target, contentRect: { width: 300, height: 1e5 } }]))
    }
  }
  Object.assign(window, {
    ResizeObserver,
    IntersectionObserver: Observer,
    PerformanceObserver: Observer,
    // No query matches, whatever it asks, and no change is reported.
    matchMedia: (media: string) =>
      Object.assign(new window.EventTarget(), {
        media,
        matches: false,
        addListener: nothing,
        removeListener: nothing,
      }),
    scrollTo: nothing,
    // About sixty frames a second. The number returned is the timer's, which is why `timers.clear`
    // can cancel it.
    requestAnimationFrame: (action: (now: number) => void) =>
      timers.setTimeout(() => action(window.performance.now()), 16),
    cancelAnimationFrame: timers.clear,
    requestIdleCallback: (action: (deadline: object) => void) =>
      timers.setTimeout(() => action({ didTimeout: false, timeRemaining: () => 10 }), 1),
    cancelIdleCallback: timers.clear,
    createImageBitmap: async () => ({ width: 1, height: 1, close: nothing }),
    OffscreenCanvas: class {
      getContext = () => silent
    },
    // Without it, a library puts an old `Promise` in everybody's place.
    PromiseRejectionEvent: class extends Event {},
    ImageData: class {
      data = []
    },
    BroadcastChannel: class extends window.EventTarget {
      postMessage = nothing
      close = nothing
    },
    Worker: class extends window.EventTarget {
      postMessage = nothing
      terminate = nothing
    },
  })
  addSound(window, timers)
  Object.defineProperties(window.navigator, {
    clipboard: { value: { writeText: async () => {}, readText: async () => '' } },
    onLine: { get: () => true, configurable: true },
  })
  Object.defineProperty(window.document, 'fonts', {
    value: Object.assign(new window.EventTarget(), {
      ready: Promise.resolve(),
      load: async () => [],
      add: nothing,
    }),
  })
}
