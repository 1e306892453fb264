/*
 * Turns word counts into drawing weights, scaled to the first word, within a range that depends on
 * the number of words.
 */
import type { WordCount } from '@/shared/records/responses'

export type LayoutEntry = [word: string, weight: number, count: number]

/** The more words, the smaller they are drawn. */
function weightRange(words: number): [smallest: number, largest: number] {
  if (words > 80) return [3, 10]
  if (words > 50) return [7, 20]
  return words > 30 ? [10, 25] : [10, 30]
}

export function weigh(words: WordCount[]): LayoutEntry[] {
  const [smallest, largest] = weightRange(words.length)
  // The first word has to be the most frequent, or others would exceed the largest weight. The
  // fallback avoids dividing by zero when its count is 0.
  const top = words[0]?.num || 1
  return words.map(({ word, num }) => [word, Math.max(smallest, Math.trunc((num * largest) / top)), num])
}
