import { parseMessage } from '@/renderer/features/markdown/markdown'
import { SpeechFormulaFilter } from './speech-formula-filter'

const minLength = 20
/** A mark that begins nothing holds no more than this back. */
const maxHeld = 200

/** More than a table has, so that its row is read as one whose formulas or code hold lines of their own. */
const manyCells = '|'.repeat(20)

/** What may follow and give a meaning to marks that are there already. */
const possibleEnds = [
  ...['x**', '*x**', ' x*"', 'x~~', '~x~~'],
  ...['x`', '=1$', ' =1 $', '1'],
  ...['```\n', `$${manyCells}`, `\`${manyCells}`],
  ...[')', '](https://a.example)', '(https://a.example)', '>', ';', '_', '-|', '\n\nx'],
]

function commonStart(one: string, other: string): string {
  let length = 0
  while (length < one.length && one[length] === other[length]) length++
  return one.slice(0, length)
}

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
    const all = this.filter.exec(this.source, true)
    const next = (all.length > this.said + maxHeld ? all : this.settled(all)).slice(this.said)
    if (!next && all.length > this.said) return undefined
    this.received = 0
    this.said += next.length
    this.forgetSpokenBlocks()
    return next || keepSocketAlive()
  }

  private settled(all: string): string {
    const withEnd = (end: string) => this.filter.exec(this.source + end, true)
    return possibleEnds.reduce((known, end) => commonStart(known, withEnd(end)), all)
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
