/** Returns a function that runs each step once those before it have ended. Errors are logged. */
export function createQueue(): (step: () => unknown) => Promise<unknown> {
  let last: Promise<unknown> = Promise.resolve()
  return step => (last = last.then(step).catch(error => console.error('[queue] exception:%s', error)))
}
