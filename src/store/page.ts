import type { Bridge } from '@/shared/channels'
import { reactive, toRaw } from 'vue'
import { copy } from './copy'
import { createCore } from './core'
import { sharedTypes, type Dispatch, type Mutation, type State } from './definition'
import { reportDirectWrites, type ReadOnly } from './read-only'

/** A page's copy of the store. */
export interface PageStore {
  /** Reactive and read-only. Change it by dispatching. */
  readonly state: ReadOnly<State>
  /**
   * Changes the state of this page or, for what all pages share, asks the main process to. Such a change
   * is visible only when it comes back: don't read it in the next line.
   */
  readonly dispatch: Dispatch
  /** Called for every mutation, whereas a watcher sees only the last in a tick. Returns the unsubscribe function. */
  readonly subscribe: (subscriber: (mutation: Mutation, state: ReadOnly<State>) => void) => () => void
  /** Throws: pages must dispatch. */
  readonly commit: (refused: never) => never
}

type StoreBridge = Pick<Bridge, 'send' | 'on'>

// Vite sets `env`; this file is also type-checked without Vite's types.
const isDeveloperBuild = (import.meta as { env?: { DEV: boolean } }).env?.DEV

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
        const state = reactive(notice.state as object) as State
        core = createCore(state, isDeveloperBuild ? reportDirectWrites(state) : undefined)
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
      // Vue's proxies cannot be sent over IPC.
      else bridge.send('store-dispatch', { type, payload: copy(payload[0], toRaw) })
    },
    commit() {
      throw new Error('[store] A page changes the store by dispatch, not by commit.')
    },
  }
}
