/** The relay between the pages' copies of the store and the master copy. */
export interface Channels {
  sends: {
    /** Subscribes the page to the shared store. */
    'store-join': void
    'store-dispatch': StoreMessage
  }
  notices: {
    /** First the whole state, then every change in commit order. */
    store: { state: unknown } | StoreMessage
  }
}

/** A change of the shared store by the name of its mutation; `src/store` knows the payload. */
export interface StoreMessage {
  type: string
  payload?: unknown
}
