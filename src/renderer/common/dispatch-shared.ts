import { useStore, type MutationType, type Payload } from '@/store'

/**
 * Dispatches a change that all windows share and waits until it has come back to this one: the next line can
 * read it, and what others do because of it begins after it.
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
