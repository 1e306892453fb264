import type { SpeechSubtitle } from '@/shared/records/ai'
import { showsMark } from '@/renderer/features/markdown/markdown'

/** A found word is at most this far from its neighbours; further away it was another occurrence. */
const maxDistance = 30

const openingTag = '<span class="highlight">'

/** Models put them into their replies. They are invisible, but count as characters. */
export const removeZeroWidth = (text: string): string => text.replace(/[\u200B-\u200F\uFEFF]/g, '')

/** There the displayed text is longer than the spoken one. */
const hasFormulaOrCode = (text: string): boolean => /[$`]|\\[[(]|\\begin\{/.test(text)

/** Removes the marks and keeps the words. */
export const removeHighlights = (text: string): string =>
  text.replace(/<span class="highlight">([^]*?)<\/span>/g, '$1')

/**
 * Marks the words that the voice speaks at `time`, in milliseconds. `found` keeps where earlier words were, because
 * the displayed text is longer than the spoken one.
 */
export function highlightSpoken(
  text: string,
  { subtitles, time, found }: { subtitles: readonly SpeechSubtitle[]; time: number; found: number[] },
): string {
  const from = Math.max(0, time - 500)
  const spoken = subtitles.filter(({ text, begin }) => text && begin > from && begin < time + 200)
  const [first] = spoken
  if (!first) return text

  const words = spoken.map(piece => piece.text).join('')
  const clean = removeZeroWidth(removeHighlights(text))
  const start = searchStart(clean, first.index, found)
  const position = clean.indexOf(words, start)
  if (position >= 0 && position < start + 100 && !/[$`]/.test(words)) {
    found.push(position)
    const end = position + words.length
    if (isDelimited(clean, position) || isLayout(clean, words, end)) return text
    const marked = `${clean.slice(0, position)}${openingTag}${words}</span>${clean.slice(end)}`
    return showsMark(clean, marked, openingTag) ? marked : text
  }
  if (words.length > 1 && position >= 0 && hasFormulaOrCode(clean)) found.push(position)
  return text
}

function searchStart(text: string, anchor: number, found: number[]): number {
  if (anchor <= maxDistance) return anchor
  const isNear = (one: number | undefined, next: number | undefined) =>
    one === undefined || next === undefined || next - one <= maxDistance
  const kept = hasFormulaOrCode(text)
    ? [...found]
    : found.filter((place, n) => isNear(found[n - 1], place) && isNear(place, found[n + 1]))
  if (kept.length < 2) return anchor
  found.splice(0, found.length, ...kept)
  const last = kept.at(-1)!
  return last > anchor ? last - 1 : anchor
}

/** With a mark around them, the number of a list's item and the line between two cells would be plain text. */
function isLayout(text: string, words: string, end: number): boolean {
  if (words.includes('|')) return true
  const line = text.slice(text.lastIndexOf('\n', end - 1) + 1, end)
  return /^\s*\d+$/.test(line) && /^[.)] /.test(text.slice(end))
}

/** Whether a position is inside brackets, where a mark would break a link or the name of a formula's environment. */
function isDelimited(text: string, position: number): boolean {
  const opening: Record<string, string> = { ')': '(', ']': '[', '}': '{' }
  const open: { sign: string; at: number }[] = []
  for (let at = 0; at < text.length; at++) {
    const sign = text[at]!
    if (sign === '\\') at++
    else if ('([{'.includes(sign)) open.push({ sign, at })
    else if (sign in opening && open.at(-1)?.sign === opening[sign] && open.pop()!.at <= position)
      if (position <= at) return true
  }
  return false
}
