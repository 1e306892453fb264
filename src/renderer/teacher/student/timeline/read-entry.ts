import type { TimelineEntry } from '@/shared/records/timeline'
import { array, id, idOrEmpty, number, object, optional, string, unknown, type Fields } from '@/shared/shape'

const text = optional(string)
const count = optional(number)
const slide = { sid: optional(idOrEmpty), si: count, pres: id }
const redPacket = { redpacket: id, detail: optional(array(unknown)) }
const picture = { url: string }

/** What the card builders can't do without, by the entry's type. */
const shapes: Record<TimelineEntry['type'], Fields> = {
  event: { title: text, code: text, replace: optional(array(unknown)) },
  slide: { ...slide, step: count, total: count },
  problem: { ...slide, prob: optional(id) },
  remark: { prob: id },
  quiz: { quiz: id, title: text },
  redpacket: redPacket,
  updateredpacket: redPacket,
  post: { postid: id },
  share: { cat: string },
  group: { groupid: id },
  review: { reviewid: id, prob: id },
  board: { action: string, boardid: id, devwidth: count, devheight: count, url: text },
  draw: { boardid: optional(id), coords: array(object({})) },
}

const shares: Record<string, Fields> = {
  post: { postid: id },
  subjective: { spid: id },
  capture: picture,
  board: picture,
}

/** Returns undefined for an entry of an unknown type, and for a malformed one, which is logged. */
export function readEntry(record: { type: string; cat?: string }): TimelineEntry | undefined {
  const { type, cat = '' } = record
  if (!Object.hasOwn(shapes, type) || (type === 'share' && !Object.hasOwn(shares, cat))) return undefined
  const fields = { dt: count, ...shapes[type as TimelineEntry['type']], ...(type === 'share' && shares[cat]) }
  try {
    return object<Fields>(fields)(record, type) as unknown as TimelineEntry
  } catch (error) {
    console.log('[timeline] skipped: %s', (error as Error).message)
    return undefined
  }
}

const namingFields =
  'type cat action dt title sid step prob quiz redpacket postid spid groupid reviewid boardid url'.split(' ')

/**
 * Equal for an entry of the timeline and the push that announced it. A shared post is a "post" or a "share", and an event need
 * not have its code in both.
 */
export function signatureOf(entry: TimelineEntry): string {
  const fields: Record<string, unknown> = { ...entry, ...('postid' in entry && { type: 'post', cat: '' }) }
  const stroke = entry.type === 'draw' ? [entry.coords.length, entry.coords[0]?.x, entry.coords[0]?.y] : []
  return [...namingFields.map(name => fields[name]), ...stroke].join()
}
