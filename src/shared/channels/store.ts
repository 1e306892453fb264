/** The relay between the pages' copies of the store and the master copy. */
export interface Channels {
  sends: {
    /** The page wants the shared store: its state now, then every change. */
    'store-join': void
    'store-dispatch': StoreMessage
  }
  notices: {
    /** Once the whole state, then every change in the order in which the main process made them. */
    store: { state: unknown } | StoreMessage
  }
}

/** A change of the shared store by the name of its mutation; `src/store` knows the payload. */
export interface StoreMessage {
  type: string
  payload?: unknown
}
