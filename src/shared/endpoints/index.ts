/**
 * What each endpoint of the service takes and returns, declared once in its area's file. The client's
 * `callService` and the stand-in service's routes are both checked against these tables.
 */
import type { Merged } from '../merged'

/**
 * Each area exports `Endpoints`, keyed by "METHOD /path". An entry is `NoData`, or has any of:
 * - `request`: the query of a GET, otherwise the JSON body
 * - `reply`: the data inside the envelope
 * - `refusal`: the data that comes with a refusal
 */
type Areas =
  | import('./ai-agents').Endpoints
  | import('./boards').Endpoints
  | import('./classrooms').Endpoints
  | import('./courseware-library').Endpoints
  | import('./danmu').Endpoints
  | import('./director-lessons').Endpoints
  | import('./director-schemes').Endpoints
  | import('./exercise-library').Endpoints
  | import('./home').Endpoints
  | import('./lesson-companion').Endpoints
  | import('./lessons').Endpoints
  | import('./media-library').Endpoints
  | import('./live').Endpoints
  | import('./live-layouts').Endpoints
  | import('./meeting').Endpoints
  | import('./members').Endpoints
  | import('./papers').Endpoints
  | import('./pens').Endpoints
  | import('./posts').Endpoints
  | import('./presentations').Endpoints
  | import('./problems').Endpoints
  | import('./question-generation').Endpoints
  | import('./red-packets').Endpoints
  | import('./recordings').Endpoints
  | import('./reservations').Endpoints
  | import('./reviews').Endpoints
  | import('./settings').Endpoints
  | import('./short-answers').Endpoints
  | import('./sign-in').Endpoints
  | import('./speech').Endpoints
  | import('./student-lesson').Endpoints
  | import('./study-tasks').Endpoints
  | import('./uploaded-decks').Endpoints
  | import('./uploads').Endpoints
  | import('./web-site').Endpoints
  | import('./word-clouds').Endpoints

type Endpoints = Merged<Areas>

export type Method = 'GET' | 'POST' | 'DELETE'

type PathsOf<Key, M extends Method> = Key extends `${M} ${infer Path}` ? Path : never

/** The paths that are declared for a method. */
export type DeclaredPath<M extends Method> = PathsOf<keyof Endpoints, M>

// A conditional type stays unevaluated until the path is known. An index would be expanded for every endpoint.
type Entry<M extends Method, P extends string> = `${M} ${P}` extends infer Key extends keyof Endpoints
  ? Endpoints[Key]
  : never
type Member<E, Name extends string, Otherwise> = Name extends keyof E ? E[Name] : Otherwise

export type RequestOf<M extends Method, P extends string> = Member<Entry<M, P>, 'request', undefined>
export type ReplyOf<M extends Method, P extends string> = Member<Entry<M, P>, 'reply', void>
export type RefusalOf<M extends Method, P extends string> = Member<Entry<M, P>, 'refusal', unknown>

/** For an entry that has neither request fields nor reply data. */
export type NoData = Record<never, never>
