import { withoutMarkdown } from '@/renderer/common/markup'

const maxLength = 20
/** Whether a formula, a link or a line may have begun here, or emphasis that has not ended on this line. */
const isWithinMarks = (text: string): boolean =>
  /[\\$`!)\]*#>_~-]$/.test(text) ||
  /(?:(?<![\w)\]*])\*+(?=\S)|\*\*(?=\p{L}))[^\n*]*$/u.test(withoutMarkdown(text))

/** Gathers the pieces of a reply into runs that are long enough to be spoken. */
export class SpeechTextChunker {
  private cache = ''

  /** Returns what can be spoken now. An empty piece releases everything. */
  run(piece: string, isEnd: boolean): string | undefined {
    this.cache += piece
    if (!isEnd && piece && (this.cache.length < maxLength || isWithinMarks(this.cache))) return undefined
    const released = this.cache
    this.reset()
    return released
  }

  reset(): void {
    this.cache = ''
  }
}
