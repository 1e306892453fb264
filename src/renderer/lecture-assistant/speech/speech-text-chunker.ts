const maxLength = 20

/** Gathers the pieces of a reply into runs that are long enough to be spoken. */
export class SpeechTextChunker {
  private cache = ''

  /** Returns what can be spoken now. An empty piece releases everything. */
  run(piece: string, isEnd: boolean): string | undefined {
    this.cache += piece
    // The piece may end within a formula's or a link's marks.
    const isHeld = /[\\$`!)\]]$/.test(piece)
    if (!isEnd && piece && (isHeld || this.cache.length < maxLength)) return undefined
    const released = this.cache
    this.reset()
    return released
  }

  reset(): void {
    this.cache = ''
  }
}
