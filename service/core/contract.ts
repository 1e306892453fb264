/** Checks a route's handler, at compile time, against its entry in `src/shared/endpoints`. */
import type { DeclaredPath, Method, ReplyOf, RequestOf } from '@/shared/endpoints'

/** Paths of the service's API must be declared. The console's, the phone's, pages and pictures need not be. */
type ApiPath = `/${'api' | 'c27' | 'v' | 'pc' | 'group' | 'video-log'}/${string}`

type PathParameters<Path> = Path extends `${string}{${infer Name}}${infer Rest}`
  ? Name | PathParameters<Rest>
  : never

type KeysOf<T> = T extends object ? keyof T : never
type ValueOf<T, Key> = T extends object ? T[Key & keyof T] : never

/** The names that a handler may read from its request. */
export type FieldOf<M extends Method, P extends string> =
  P extends DeclaredPath<M> ? (KeysOf<RequestOf<M, P>> & string) | PathParameters<P> : string

export type AnswerOf<M extends Method, P extends string> =
  P extends DeclaredPath<M> ? ReplyOf<M, P> | Promise<ReplyOf<M, P>> : unknown

/**
 * The keys of `Actual` that `Declared` lacks, down to five levels. TypeScript allows extra keys in what a callback
 * returns, so a misspelt optional field would otherwise compile.
 */
type ExtraKeys<Actual, Declared, Depth extends 0[] = []> = Depth['length'] extends 5
  ? never
  : unknown extends Declared
    ? never
    : Actual extends readonly (infer Item)[]
      ? ExtraKeys<Item, Extract<Declared, readonly unknown[]>[number], [...Depth, 0]>
      : Actual extends object
        ? {
            [Key in keyof Actual]-?: Key extends KeysOf<Declared>
              ? ExtraKeys<Actual[Key], ValueOf<Declared, Key>, [...Depth, 0]>
              : Key
          }[keyof Actual]
        : never

type NoExtraKeys<Keys> = [Keys] extends [never] ? unknown : { undeclaredReplyField: Keys }

/** `unknown` if the handler keeps the contract, otherwise a type that names the mistake in the compiler's message. */
export type Checked<M extends Method, P extends string, Answer> =
  P extends DeclaredPath<M>
    ? NoExtraKeys<ExtraKeys<Awaited<Answer>, ReplyOf<M, P>>>
    : P extends ApiPath
      ? { undeclaredEndpoint: `${M} ${P}` }
      : unknown
