import { parseMessage } from '@/renderer/features/markdown/markdown'
import { openMark } from '@/renderer/features/markdown/plain-text'
import { SpeechFormulaFilter } from './speech-formula-filter'

const minLength = 20
/** A mark that begins nothing holds no more than this back. */
const maxHeld = 200

/** A table's row has its cells only at its end, and signs other than those of a sentence their meaning from what follows. */
const undecidedEnd = /(?<=\|.*\n).*$|.*\|.*$|[^\p{L}\p{N}\s,.;:?，。；：？！、]+$/u

/** Keeps the synthesis busy while a formula or code is incomplete. */
function keepSocketAlive(): string {
  const pauses = '。！，？；：、'
  return pauses[Math.floor(Math.random() * pauses.length)]!
}

/** Turns the pieces of a reply into runs to be spoken, which are long enough and which no later piece can change. */
export class SpeechTextChunker {
  private readonly filter = new SpeechFormulaFilter()
  /** The reply without the blocks that have been spoken. */
  private source = ''
  /** So much of what the source says has been returned. */
  private said = 0
  private received = 0

  /** Returns what can be spoken now. */
  run(piece: string, isEnd: boolean): string | undefined {
    this.source += piece
    this.received += piece.length
    if (isEnd) {
      const rest = this.filter.exec(this.source).slice(this.said)
      this.reset()
      return rest
    }
    if (this.received < minLength) return undefined
    const [settled = '', ...open] = this.filter
      .exec(this.source.replace(undecidedEnd, ''), true)
      .split(openMark)
    let all = settled
    while (open.join('').length > maxHeld) all += open.shift()!
    const next = all.trimEnd().slice(this.said)
    if (!next && open.length > 0) return undefined
    this.received = 0
    this.said += next.length
    this.forgetSpokenBlocks()
    return next || keepSocketAlive()
  }

  private forgetSpokenBlocks(): void {
    const lastBlock = parseMessage(this.source, true).findLast(({ level, nesting }) => !level && nesting >= 0)
    const lines = this.source.split('\n')
    const last = lines.splice(lastBlock?.map?.[0] ?? 0).join('\n')
    const { length } = this.filter.exec(lines.join('\n'))
    if (length > this.said) return
    this.said -= length
    this.source = last
  }

  reset(): void {
    this.source = ''
    this.said = this.received = 0
  }
}
