import { useStore, type MutationType, type Payload } from '@/store'

/**
 * Dispatches a shared change and waits until the main process has relayed it back, so that the next line can
 * read it and other windows' reactions come after it.
 */
export function dispatchShared<T extends MutationType>(type: T, payload: Payload<T>[0]): Promise<void> {
  const { dispatch, subscribe } = useStore()
  const mine = JSON.stringify(payload)
  return new Promise(done => {
    const stop = subscribe(mutation => {
      if (mutation.type !== type || JSON.stringify(mutation.payload) !== mine) return
      stop()
      done()
    })
    ;(dispatch as (type: T, payload: unknown) => void)(type, payload)
  })
}
