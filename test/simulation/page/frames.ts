import type { DOMWindow } from 'jsdom'
import type { Network } from '../world/network'
import type { PlayedPage } from './page'

/** A browser gives a page up that doesn't answer, and shows one of its own. */
const patience = 30_000

/** The service's page for a paper, in a frame. Others stay empty. */
const hasCode = (url: string) => url.includes('/v/quiz/')

/** Pages in frames come over the line, and end with their frame. jsdom loads none. */
export function loadFrames(window: DOMWindow, network: Network, open: (url: string) => PlayedPage) {
  const { prototype } = window.HTMLIFrameElement
  const { get, set } = Object.getOwnPropertyDescriptor(prototype, 'src')!
  const pages = new Map<HTMLIFrameElement, PlayedPage>()

  function load(frame: HTMLIFrameElement): void {
    pages.get(frame)?.end()
    pages.delete(frame)
    const url = frame.src
    let address: string | undefined
    let hasSettled = false
    const settle = (found?: string) => {
      if (hasSettled || !frame.isConnected || frame.src !== url) return
      hasSettled = true
      if (found) pages.set(frame, open(found))
      frame.dispatchEvent(new window.Event('load'))
    }
    const listener = {
      onHead: ({ headers }: { headers: Record<string, string | string[]> }) =>
        (address = headers['location'] && new URL(String(headers['location']), url).href),
      onData() {},
      onEnd: () => settle(address),
      onFail: () => settle(),
    }
    const hangUp = network.call({ method: 'GET', url, headers: {} }, listener, true)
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
