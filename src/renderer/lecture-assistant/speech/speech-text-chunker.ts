import { isWithinEmphasis } from '@/renderer/features/markdown/without-markdown'

const maxLength = 20
/** A star that begins nothing holds no more than this. */
const maxHeld = 200
/** A formula, a link, a line, a tag or "&emsp;" may begin here. What a star means, up to two letters after it tell. */
const mark = /[\\$`!)\]#>_~-]$|\*[\p{L}\p{N}]{0,2}$|(?:<\/?|&)\w*$/u

/** Gathers the pieces of a reply into runs that are long enough to be spoken. */
export class SpeechTextChunker {
  private cache = ''
  /** What has been returned of the current line. */
  line = ''

  /** Returns what can be spoken now. An empty piece releases everything. */
  run(piece: string, isEnd: boolean): string | undefined {
    this.cache += piece
    let end = this.cache.length
    if (!isEnd && piece) {
      const isHeld = (text: string) => mark.test(text) || isWithinEmphasis(this.line + text)
      // What stands before the emphasis need not wait for its end.
      while (end >= maxLength && isHeld(this.cache.slice(0, end))) end = this.cache.lastIndexOf('*', end - 1)
      if (end < maxLength) {
        if (this.cache.length < maxHeld || mark.test(this.cache)) return undefined
        end = this.cache.length
      }
    }
    const released = this.cache.slice(0, end)
    this.cache = this.cache.slice(end)
    this.line = isEnd ? '' : (this.line + released).split('\n').at(-1)!
    return released
  }

  reset(): void {
    this.cache = ''
    this.line = ''
  }
}
