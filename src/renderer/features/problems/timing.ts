import type { TimingReport } from '@/shared/records/problem'

/** The clock's value once the answers were collected. Like every value up to 0, it reads as time up. */
export const ISCOLLECTED = -200

/**
 * The clock's starting value: the seconds left, negative if the time is up; without a limit the seconds elapsed,
 * but at least 1, because 0 would read as time up.
 */
export function startingValue({ now, dt, limit }: TimingReport, round: (seconds: number) => number): number {
  const elapsed = round((now - dt) / 1000)
  return limit === -1 ? Math.max(elapsed, 1) : Math.round(limit - elapsed)
}
