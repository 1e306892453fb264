import type { Bench, Figure } from './measure'

/** Every area of `npm run bench`, in alphabetical order. */
export const areas: Record<string, () => Promise<{ measure(bench: Bench): Promise<Figure[]> }>> = {
  rollcall: () => import('./rollcall'),
  danmu: () => import('./danmu'),
  slides: () => import('./slides'),
  start: () => import('./start'),
  store: () => import('./store'),
  tools: () => import('./tools'),
  windows: () => import('./windows'),
}
