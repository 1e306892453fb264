/** A page of the shared store without a window, for tests: messages are copied and take a moment, as for real. */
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
    /** The page has gone, as after its window closed. */
    close: () => forget(),
    /** The page loads anew; the next to join on its bridge is the new one. */
    reload: () => listeners.clear(),
  }
}
