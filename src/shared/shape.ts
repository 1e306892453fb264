/** Validates parsed JSON from outside, and gives it its type. */
import type { Id } from './records/id'

/** Returns the value, typed, or throws a `TypeError` that names the path of the wrong field but not its value. */
export type Shape<T> = (value: unknown, path: string) => T
export type Infer<S> = S extends Shape<infer T> ? T : never

const primitive =
  <T>(expected: string, accepts: (value: unknown) => boolean): Shape<T> =>
  (value, path) => {
    if (!accepts(value)) throw new TypeError(`${path} is not ${expected}`)
    return value as T
  }

export const unknown: Shape<unknown> = value => value
export const string = primitive<string>('a string', value => typeof value === 'string')
export const number = primitive<number>('a number', Number.isFinite)
/** Also accepts a number that is written as text. */
export const numeric: Shape<number> = (value, path) =>
  number(typeof value === 'string' && value.trim() ? Number(value) : value, path)
export const id = primitive<Id>('an id', value =>
  typeof value === 'string' ? !!value : Number.isFinite(value),
)
export const idOrEmpty: Shape<Id> = (value, path) => (value === '' ? value : id(value, path))

export const oneOf = <const T>(...allowed: T[]) =>
  primitive<T>(`one of ${allowed.join(', ')}`, value => allowed.includes(value as T))

const flag = oneOf<unknown>(true, false, 1, 0)
/** Also accepts 1 and 0. */
export const boolean: Shape<boolean> = (value, path) => Boolean(flag(value, path))

/** A null counts as missing, and so does "" where the shape takes no text. */
export const optional =
  <T>(shape: Shape<T>): Shape<T | undefined> =>
  (value, path) => {
    if (value == null) return undefined
    if (value !== '') return shape(value, path)
    try {
      return shape(value, path)
    } catch {
      return undefined
    }
  }

const anyArray = primitive<unknown[]>('an array', Array.isArray)
export const array =
  <T>(item: Shape<T>): Shape<T[]> =>
  (value, path) =>
    anyArray(value, path).map((entry, index) => item(entry, `${path}[${index}]`))

export type Fields = Record<string, Shape<unknown>>
export type InferFields<F extends Fields> = {
  -readonly [K in keyof F as undefined extends Infer<F[K]> ? never : K]: Infer<F[K]>
} & {
  -readonly [K in keyof F as undefined extends Infer<F[K]> ? K : never]?: Infer<F[K]>
}

const anyObject = primitive<Record<string, unknown>>(
  'an object',
  value => typeof value === 'object' && value !== null && !Array.isArray(value),
)

/** Fields that are not listed are kept unchecked, so that a message can be forwarded whole. */
export const object =
  <F extends Fields>(fields: F): Shape<InferFields<F>> =>
  (value, path) => {
    const result = { ...anyObject(value, path) }
    for (const [key, shape] of Object.entries(fields)) {
      const field = shape(result[key], `${path}.${key}`)
      if (field === undefined) delete result[key]
      else result[key] = field
    }
    return result as InferFields<F>
  }
