const isMergeable = (value: unknown): value is object => typeof value === 'object' && value !== null

/**
 * Merges a stored value into an initial one. Keys that only the initial one has are kept, so that a setting
 * added in a newer version gets its default. `null` in the place of a record or list counts as missing.
 * The result shares objects with both: do not reuse them.
 */
export function merge(initial: unknown, stored: unknown): unknown {
  if (stored === null && isMergeable(initial)) return initial
  if (!isMergeable(initial) || !isMergeable(stored)) return stored
  if (Array.isArray(initial) && Array.isArray(stored)) return mergeLists(initial, stored)
  if (Array.isArray(initial) || Array.isArray(stored)) return stored
  const result = initial as Record<string, unknown>
  for (const [key, value] of Object.entries(stored)) {
    result[key] = Object.hasOwn(result, key) ? merge(result[key], value) : value
  }
  return result
}

/** Objects are merged by index; primitives are appended unless already present. */
function mergeLists(initial: unknown[], stored: unknown[]): unknown[] {
  const result = [...initial]
  stored.forEach((value, place) => {
    if (place >= result.length) result.push(value)
    else if (isMergeable(value)) result[place] = merge(initial[place], value)
    else if (!initial.includes(value)) result.push(value)
  })
  return result
}
