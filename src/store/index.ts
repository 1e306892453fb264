/** The shared store as pages use it. The main process takes its side from `@/store/master`. */
export { connectStore, useStore, type PageStore } from './page'
export type { Mutation, MutationType, Payload, State } from './definition'
export type { ReadOnly } from './read-only'
