import type { StreamReplyChunk } from '@/shared/endpoints/ai-agents'

/** Two objects of a reply meet at "}", a line break and "{". */
const boundary = '}\n{'

/** Cuts a growing response into its objects, each of which is parsed once. */
export class ReplyReader {
  private start = 0

  /**
   * Takes the whole response so far. Returns the objects that are complete since the last call, and whether the
   * response ended with one.
   */
  read(response: string): { chunks: StreamReplyChunk[]; isComplete: boolean } {
    const chunks: StreamReplyChunk[] = []
    while (this.start < response.length) {
      const next = response.indexOf(boundary, this.start)
      const end = next < 0 ? response.length : next + 1
      const chunk = parse(response.slice(this.start, end))
      if (!chunk) return { chunks, isComplete: false }
      chunks.push(chunk)
      this.start = end
    }
    return { chunks, isComplete: true }
  }
}

/** Undefined for an incomplete object. */
function parse(text: string): StreamReplyChunk | undefined {
  if (!text.trim()) return {}
  try {
    const chunk: unknown = JSON.parse(text)
    return typeof chunk === 'object' && chunk ? chunk : {}
  } catch {
    return undefined
  }
}
