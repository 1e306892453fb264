import type { TimelineEntry } from '@/shared/records/timeline'
import { signatureOf } from './read-entry'

type Entries = ReadonlyMap<string, TimelineEntry>

/** What a teacher has done offline comes in one millisecond, so two entries can be alike. */
export function newKey(entry: TimelineEntry, entries: Entries): string {
  let key = signatureOf(entry)
  while (entries.has(key)) key += '+'
  return key
}

/** The page's own word for an event that came without the service's, which has a title. */
const isNotice = (entry: TimelineEntry) => entry.type === 'event' && !entry.title

/**
 * Adds the entries of the service's list, whose order holds. What the list lacks, because it was only pushed,
 * stays behind the entry that it followed. A notice gives way to the event that it stands for.
 */
export function mergeEntries(known: Entries, list: Entries): Map<string, TimelineEntry> {
  const codes = new Set([...list].map(([key, entry]) => !known.has(key) && 'code' in entry && entry.code))
  const merged = new Map<string, TimelineEntry>()
  /** What was only pushed, by the listed entry before it. */
  const followers = new Map<string, string[]>()
  let last = ''
  for (const [key, entry] of known) {
    if (list.has(key)) last = key
    else if (isNotice(entry) && codes.has((entry as TimelineEntry<'event'>).code)) continue
    else if (!last) merged.set(key, entry)
    else followers.set(last, [...(followers.get(last) ?? []), key])
  }
  for (const [key, entry] of list) {
    merged.set(key, known.get(key) ?? entry)
    for (const follower of followers.get(key) ?? []) merged.set(follower, known.get(follower)!)
  }
  return merged
}
