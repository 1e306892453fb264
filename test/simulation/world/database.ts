import { IDBFactory } from 'fake-indexeddb'

const clone = globalThis.structuredClone
const isFile = (value: unknown) => /(File|Blob)\]$/.test(Object.prototype.toString.call(value))

/** Node copies all that a database stores, but a page's files would come out empty. They never change, so they stay. */
globalThis.structuredClone = <T>(value: T, options?: StructuredSerializeOptions): T => {
  const copy = clone(value, options)
  if (value instanceof Object && !Array.isArray(value))
    for (const [key, part] of Object.entries(value))
      if (isFile(part)) Object.assign(copy as object, { [key]: part })
  return copy
}

export const createDatabases = () => new IDBFactory()
