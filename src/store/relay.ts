import type { Notices } from '@/shared/channels'
import type { StoreMessage } from '@/shared/channels/store'
import type { createCore } from './core'
import { sharedTypes } from './definition'

/** What the relay needs of a page. Electron's `WebContents` has it. */
export interface StorePage {
  readonly id: number
  send(channel: 'store', notice: Notices['store']): void
  once(event: 'destroyed', listener: () => void): unknown
}

/** Keeps the pages' copies in sync with the master copy. */
export function createRelay(core: ReturnType<typeof createCore>) {
  let pages: StorePage[] = []

  function send(page: StorePage, notice: Notices['store']): void {
    try {
      page.send('store', notice)
    } catch (error) {
      console.error(`[store] page ${page.id} could not be told of a change:`, error)
    }
  }

  core.subscribe(mutation => {
    for (const page of pages) send(page, mutation)
  })

  return {
    /** Sends a page the current state; every later change follows. A page that reloads joins again. */
    join(page: StorePage): void {
      if (!pages.some(other => other.id === page.id)) {
        pages = [...pages, page].sort((one, other) => one.id - other.id)
        page.once('destroyed', () => (pages = pages.filter(other => other !== page)))
      }
      send(page, { state: core.state })
    },
    /** A page has dispatched a shared type. */
    forward({ type, payload }: StoreMessage): void {
      if (sharedTypes.has(type)) core.runAction(type, payload)
    },
  }
}
