const isMergeable = (value: unknown): value is object => typeof value === 'object' && value !== null

/**
 * Lays a stored value over an initial one: what only the initial one has stays, so that a setting added in
 * a newer version gets its default. The result is made of pieces of both, which are not to be used again.
 */
export function merge(initial: unknown, stored: unknown): unknown {
  if (!isMergeable(initial) || !isMergeable(stored)) return stored
  if (Array.isArray(initial) && Array.isArray(stored)) return mergeLists(initial, stored)
  if (Array.isArray(initial) || Array.isArray(stored)) return stored
  const result = initial as Record<string, unknown>
  for (const [key, value] of Object.entries(stored)) {
    result[key] = Object.hasOwn(result, key) ? merge(result[key], value) : value
  }
  return result
}

/** Records are merged by their place; plain values are added unless they are there. */
function mergeLists(initial: unknown[], stored: unknown[]): unknown[] {
  const result = [...initial]
  stored.forEach((value, place) => {
    if (place >= result.length) result.push(value)
    else if (isMergeable(value)) result[place] = merge(initial[place], value)
    else if (!initial.includes(value)) result.push(value)
  })
  return result
}
