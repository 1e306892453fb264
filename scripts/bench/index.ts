/*
 * Maps the name of each area to a function that imports its module when called, so measuring one
 * area does not load the others. The keys are the names that the command line accepts, and their
 * order is the order of a full run. A new area needs an entry here and a module that exports
 * `measure`.
 */
import type { Bench, Figure } from './measure'

/** Every area of `npm run bench`, in alphabetical order. */
export const areas: Record<string, () => Promise<{ measure(bench: Bench): Promise<Figure[]> }>> = {
  addin: () => import('./addin'),
  board: () => import('./board'),
  chat: () => import('./chat'),
  'companion-figure': () => import('./companion-figure'),
  danmu: () => import('./danmu'),
  decks: () => import('./decks'),
  director: () => import('./director'),
  'director-recording': () => import('./director-recording'),
  listening: () => import('./listening'),
  live: () => import('./live'),
  meeting: () => import('./meeting'),
  pens: () => import('./pens'),
  problems: () => import('./problems'),
  rollcall: () => import('./rollcall'),
  slides: () => import('./slides'),
  'slow-line': () => import('./slow-line'),
  start: () => import('./start'),
  store: () => import('./store'),
  student: () => import('./student'),
  tools: () => import('./tools'),
  watching: () => import('./watching'),
  windows: () => import('./windows'),
}
