/** The main process's side of the shared store: the master copy, its file, and the relay to the pages. */
import type { StoreMessage } from '@/shared/channels/store'
import { createCore, type Subscriber } from './core'
import { initialState, type Commit, type Dispatch, type State } from './definition'
import { merge } from './persistence/merge'
import { createVault, type Keyring } from './persistence/secrets'
import { createStateWriter, readStateFile } from './persistence/state-file'
import { createRelay, type StorePage } from './relay'

export type { Mutation, MutationType, Payload, State } from './definition'
export type { Keyring, StorePage }

export interface MasterStore {
  readonly state: State
  /** Synchronous: on return, the change is committed and all subscribers have been called. */
  readonly dispatch: Dispatch
  readonly commit: Commit
  readonly subscribe: (subscriber: Subscriber) => () => void
  /** Sends a page the current state, then every change. */
  join(page: StorePage): void
  /** A page dispatched something that all processes share. */
  forward(message: StoreMessage): void
  /**
   * Decrypts the stored credentials. Call it once the system's keyring is available and before the
   * first page opens; until then they read as empty.
   */
  unlock(keyring: Keyring): void
  /** Writes pending changes synchronously, as when the client quits. Returns false if the file can't be written. */
  flush(): boolean
}

/** Restores the master copy from `file`. Without a file nothing is persisted. */
export function createMasterStore({ file }: { file?: string } = {}): MasterStore {
  const vault = createVault()
  const initial = initialState()
  const stored = file && readStateFile(file)
  const core = createCore(stored ? (merge(initial, vault.lock(stored, { ...initial })) as State) : initial)
  const writer = file ? createStateWriter(file, 100, () => vault.seal({ ...core.state })) : undefined
  // Subscribers run in order: the file, then the pages, then everybody else.
  if (writer) core.subscribe(writer.changed)
  const relay = createRelay(core)

  return {
    state: core.state,
    commit: core.commit,
    subscribe: core.subscribe,
    dispatch(type, ...payload) {
      // Each page clears its own list of emoji: the one type that is not dispatched here.
      if (type !== 'setEmojis') core.runAction(type, payload[0])
    },
    join: relay.join,
    forward: relay.forward,
    unlock: keyring => vault.unlock(core.state as never, keyring),
    flush: () => writer?.flush() ?? true,
  }
}
