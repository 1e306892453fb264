/** Receives a sentence as it is recognised. */
export interface Listener {
  begin(index: number): void
  change(index: number, text: string): void
  end(index: number, text: string): void
}

/**
 * Plays the part of the recogniser: it says the console's sentences, a few characters at a time, to whatever
 * transcription runs. Without one they wait, as the client's sound does.
 */
export class Speaker {
  private readonly waiting: { text: string; pace: number }[] = []
  private listener?: Listener
  private timer?: NodeJS.Timeout
  private index = 0
  /** How much of the first sentence has been said. */
  private said = 0

  /** `pace` is the time that one character takes, in milliseconds. */
  say(text: string, pace = 60): void {
    this.waiting.push({ text, pace })
    if (!this.timer) this.next()
  }

  /** The transcription runs. What an interrupted one had not finished is said again. */
  start(listener: Listener): void {
    this.cut()
    this.listener = listener
    this.next()
  }

  /** The transcription ends as it was asked to. The next one begins with the next character. */
  stop(): void {
    const [sentence] = this.waiting
    if (sentence && this.said) {
      this.listener?.end(this.index, sentence.text.slice(0, this.said))
      sentence.text = sentence.text.slice(this.said)
      if (!sentence.text) this.waiting.shift()
    }
    this.cut()
  }

  /** The connection of this listener is lost. */
  lose(listener: Listener): void {
    if (listener === this.listener) this.cut()
  }

  private cut(): void {
    clearTimeout(this.timer)
    this.timer = undefined
    this.listener = undefined
    this.said = 0
  }

  end(): void {
    this.cut()
    this.waiting.length = 0
  }

  private next(): void {
    const [sentence] = this.waiting
    this.timer = undefined
    if (!sentence || !this.listener) return
    const { text, pace } = sentence
    if (!this.said) this.listener.begin(++this.index)
    this.said = Math.min(this.said + 2, text.length)
    this.listener.change(this.index, text.slice(0, this.said))
    this.timer = setTimeout(() => this.finish(), pace * 2).unref()
  }

  private finish(): void {
    const [sentence] = this.waiting
    if (sentence && this.said >= sentence.text.length) {
      this.listener?.end(this.index, sentence.text)
      this.waiting.shift()
      this.said = 0
    }
    this.next()
  }
}
