/** A store page without a window, for tests: messages are cloned and asynchronous, as over real IPC. */
import type { Bridge, Notices } from '@/shared/channels'
import type { MasterStore, StorePage } from './master'

export function inMemoryPage(master: MasterStore, id = 1) {
  const listeners = new Set<(notice: Notices['store']) => void>()
  let forget = () => {}

  const page: StorePage = {
    id,
    send(_channel, notice) {
      const arriving = structuredClone(notice)
      queueMicrotask(() => listeners.forEach(listener => listener(arriving)))
    },
    once: (_event, listener) => (forget = listener),
  }

  const bridge = {
    send(channel: string, payload?: never) {
      const arriving = structuredClone(payload)
      queueMicrotask(() => {
        if (channel === 'store-join') master.join(page)
        if (channel === 'store-dispatch') master.forward(arriving!)
      })
    },
    on(_channel: string, listener: never) {
      listeners.add(listener)
      return () => listeners.delete(listener)
    },
  } as Pick<Bridge, 'send' | 'on'>

  return {
    bridge,
    /** Simulates closing the window. */
    close: () => forget(),
    /** Simulates a reload; the next store to join on this bridge is the new page's. */
    reload: () => listeners.clear(),
  }
}
