/** Plays MP3 in an audio element while it is still arriving. */
export class StreamedAudio {
  private readonly source = new MediaSource()
  private readonly url = URL.createObjectURL(this.source)
  private readonly frames: ArrayBuffer[] = []
  private buffer?: SourceBuffer
  private isComplete = false
  private isEmpty = true

  constructor(
    private readonly element: HTMLAudioElement,
    onOpen: () => void,
  ) {
    this.source.addEventListener(
      'sourceopen',
      () => {
        URL.revokeObjectURL(this.url)
        this.buffer = this.source.addSourceBuffer('audio/mpeg')
        this.buffer.addEventListener('updateend', () => this.appendNext())
        onOpen()
        // The sound may have ended by now, for example because the service refused it at once.
        this.appendNext()
      },
      { once: true },
    )
    element.src = this.url
  }

  append(frame: ArrayBuffer): void {
    this.frames.push(frame)
    this.appendNext()
  }

  /** Nothing follows. What has been appended is played to its end. */
  complete(): void {
    this.isComplete = true
    this.appendNext()
  }

  private appendNext(): void {
    if (this.source.readyState !== 'open' || !this.buffer || this.buffer.updating) return
    const frame = this.frames.shift()
    if (frame) {
      this.isEmpty = false
      this.buffer.appendBuffer(frame)
    } else if (this.isComplete) {
      // Without any sound the element would wait for ever.
      if (this.isEmpty) this.element.pause()
      this.source.endOfStream()
    }
  }
}
