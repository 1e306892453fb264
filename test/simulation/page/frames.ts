import type { DOMWindow } from 'jsdom'
import type { Network } from '../world/network'
import type { PlayedPage } from './page'

/** A browser gives a page up that doesn't answer, and shows one of its own. */
const patience = 30_000

/** The service's pages for a paper, for groups and for cloud documents. Others stay empty. */
const hasCode = (url: string) => /\/v\/quiz\/|\/team\/|\/teach\/lesson\/wps/.test(decodeURIComponent(url))
const isPage = (url: string) => /^\/(quiz|team|cloud-document)\//.test(new URL(url).pathname)

/** What a page in a frame knows of its frame. */
export interface Frame {
  name: string
  /** The window around it. */
  parent: object
}

type Source = MessageEventSource | null

/** Posts a copy of the message, which arrives a moment later. */
const postTo =
  (window: DOMWindow, source: () => Source, origin: string) =>
  (message: unknown): void => {
    const data = structuredClone(message)
    window.setTimeout(() => {
      window.dispatchEvent(new window.MessageEvent('message', { data, source: source(), origin }))
    })
  }

/** Pages in frames come over the line, and end with their frame. jsdom loads none. */
export function loadFrames(
  window: DOMWindow,
  network: Network,
  open: (url: string, frame: Frame) => PlayedPage,
) {
  const { prototype } = window.HTMLIFrameElement
  const { get, set } = Object.getOwnPropertyDescriptor(prototype, 'src')!
  const pages = new Map<HTMLIFrameElement, PlayedPage>()

  function show(frame: HTMLIFrameElement, url: string): void {
    const parent = { postMessage: postTo(window, () => frame.contentWindow, new URL(url).origin) }
    const page = open(url, { name: frame.name, parent })
    pages.set(frame, page)
    const postMessage = postTo(page.window, () => parent as unknown as Source, window.location.origin)
    Object.assign(frame.contentWindow!, { postMessage })
  }

  function load(frame: HTMLIFrameElement): void {
    pages.get(frame)?.end()
    pages.delete(frame)
    const url = frame.src
    let hasSettled = false
    const settle = (found?: string) => {
      if (hasSettled || !frame.isConnected || frame.src !== url) return
      hasSettled = true
      if (found) show(frame, found)
      frame.dispatchEvent(new window.Event('load'))
    }
    let hangUp = () => {}
    function follow(url: string): void {
      let next: string | undefined
      const listener = {
        onHead: ({ headers }: { headers: Record<string, string | string[]> }) =>
          (next = headers['location'] && new URL(String(headers['location']), url).href),
        onData() {},
        onEnd: () => (next && !isPage(next) ? follow(next) : settle(next)),
        onFail: () => settle(),
      }
      hangUp = network.call({ method: 'GET', url, headers: {} }, listener, true)
    }
    follow(url)
    window.setTimeout(() => {
      if (!hasSettled) hangUp()
      settle()
    }, patience)
  }

  Object.defineProperty(prototype, 'src', {
    ...{ configurable: true, enumerable: true, get },
    set(this: HTMLIFrameElement, value: string) {
      set!.call(this, value)
      if (hasCode(value)) load(this)
    },
  })

  return {
    /** The page whose address has this name, such as "quiz". */
    find(name: string): PlayedPage | undefined {
      for (const [frame, page] of pages) {
        if (frame.isConnected) continue
        page.end()
        pages.delete(frame)
      }
      return [...pages.values()].find(({ url }) => new URL(url).pathname.startsWith(`/${name}/`))
    },
    end: () => pages.forEach(page => page.end()),
  }
}
