/** Runs a call to the engine. A failure is logged under the name, and the result is then undefined. */
export function guarded<Result>(name: string, call: () => Result): Result | undefined {
  try {
    return call()
  } catch (error) {
    console.error(`[${name}] exception:%s`, error)
    return undefined
  }
}
