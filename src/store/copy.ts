const isPlain = (value: unknown): value is object =>
  Array.isArray(value) || Object.prototype.toString.call(value) === '[object Object]'

/** A deep copy of plain data. `unwrap` is called on every value first, to take it out of a proxy. */
export function copy<T>(value: T, unwrap: (value: unknown) => unknown = same => same): T {
  const visit = (wrapped: unknown): unknown => {
    const value = unwrap(wrapped)
    if (!isPlain(value)) return value
    if (Array.isArray(value)) return value.map(visit)
    const result: Record<string, unknown> = {}
    for (const [key, entry] of Object.entries(value)) result[key] = visit(entry)
    return result
  }
  return visit(value) as T
}
