import { setTimeout as wait } from 'node:timers/promises'
import type { StreamReplyChunk } from '@/shared/endpoints/ai-agents'
import type { TalkRecord } from '@/shared/records/ai'
import { perWorld } from '../../core/state'

/** How a reply is sent. The console can change each for the next reply, and the pace for all. */
export interface ReplyScript {
  /** The whole text, in place of one that is composed. */
  text?: string
  /** Characters in a piece, and milliseconds between two. */
  length: number
  delay: number
  /** Where the connection's packets end: between two objects, or inside a character or an object. */
  cut?: 'character' | 'object'
  /** Ends the reply with an error. */
  code?: number
  msg?: string
  /** False leaves out the object that ends a reply. */
  usage?: boolean
}

export const scriptsOf = perWorld(() => ({
  pace: { length: 24, delay: 250 },
  next: [] as Partial<ReplyScript>[],
}))

function chunksOf(text: string, { length, code, msg = '', usage = true }: ReplyScript): StreamReplyChunk[] {
  const pieces = text.match(new RegExp(`[\\s\\S]{1,${length}}`, 'g')) ?? []
  const chunks: StreamReplyChunk[] = pieces.map(content => ({ content }))
  if (code) chunks.push({ code, msg, success: false })
  else if (usage) chunks.push({ usage: { total_tokens: text.length } })
  return chunks
}

/** The reply's packets. `answer` gets the text as it goes out, so a reply that is stopped is kept as far as it came. */
export async function* sendReply(
  text: string,
  question: TalkRecord,
  answer: TalkRecord,
  script: ReplyScript,
  signal: AbortSignal,
): AsyncGenerator<Buffer> {
  const first = { send_id: question.id, reply_id: answer.id, content: '' }
  let rest = Buffer.alloc(0)
  const chunks = [first, ...chunksOf(text, script)]
  for (const [index, chunk] of chunks.entries()) {
    if (signal.aborted) return
    answer.content += chunk.content ?? ''
    const next = Buffer.from((index > 0 ? '\n' : '') + JSON.stringify(chunk))
    const end = index < chunks.length - 1 ? cutOf(next, script.cut) : next.length
    yield Buffer.concat([rest, next.subarray(0, end)])
    rest = next.subarray(end)
    if (index > 0) await wait(script.delay)
  }
}

function cutOf(bytes: Buffer, cut: ReplyScript['cut']): number {
  if (cut === 'object') return Math.floor(bytes.length / 2)
  const inside = cut === 'character' ? bytes.findLastIndex(byte => (byte & 0xc0) === 0x80) : -1
  return inside < 0 ? bytes.length : inside
}
