import type { Bridge } from '@/shared/channels'
import { reactive, toRaw } from 'vue'
import { copy } from './copy'
import { createCore, type Subscriber } from './core'
import { sharedTypes, type Dispatch, type State } from './definition'

/** The store as a page has it. */
export interface PageStore {
  /** Reactive. Change it by dispatching. */
  readonly state: State
  /**
   * Changes the state of this page or, for what all pages share, asks the main process to. Such a change
   * is visible only when it comes back: don't read it in the next line.
   */
  readonly dispatch: Dispatch
  /** Hears of every change, where a watcher sees only the last of those in one tick. Returns its own undo. */
  readonly subscribe: (subscriber: Subscriber) => () => void
  /** Refused: a page dispatches. */
  readonly commit: (refused: never) => never
}

type StoreBridge = Pick<Bridge, 'send' | 'on'>

let connecting: Promise<PageStore> | undefined
let connected: PageStore | undefined

/** Joins this page to the shared store. Await it before mounting; afterwards `useStore()` works everywhere. */
export async function connectStore(bridge: StoreBridge): Promise<PageStore> {
  connecting ??= joinStore(bridge)
  connected = await connecting
  return connected
}

/** The store of this page. */
export function useStore(): PageStore {
  if (!connected) {
    throw new Error('This page has no store yet: await connectStore(bridge) before mounting it.')
  }
  return connected
}

/**
 * The state and all later changes come on one channel, in order, so that none is missed or applied twice:
 * what arrives before the state is part of it.
 */
export function joinStore(bridge: StoreBridge): Promise<PageStore> {
  return new Promise(resolve => {
    let core: ReturnType<typeof createCore> | undefined
    bridge.on('store', notice => {
      if (!('state' in notice)) core?.commitAny(notice.type, notice.payload)
      else if (!core) {
        core = createCore(reactive(notice.state as object) as State)
        resolve(pageStore(core, bridge))
      }
    })
    bridge.send('store-join')
  })
}

function pageStore(core: ReturnType<typeof createCore>, bridge: StoreBridge): PageStore {
  return {
    state: core.state,
    subscribe: core.subscribe,
    dispatch(type, ...payload) {
      if (!sharedTypes.has(type)) core.runAction(type, payload[0])
      // Vue's proxies cannot leave the page.
      else bridge.send('store-dispatch', { type, payload: copy(payload[0], toRaw) })
    },
    commit() {
      throw new Error('[store] A page changes the store by dispatch, not by commit.')
    },
  }
}
