import { serviceNow } from '@/renderer/common/service-time'
import { sameId, type Id } from '@/shared/records/id'
import type { CardLabel, PenPoint, StrokeEntry } from '@/shared/records/pens'
import type { SlideProblem } from '@/shared/records/problem'
import { AnswerCardRecognizer, isMark } from './answer-card'

/** From `since` to `end` the pens answer this problem, unless another one is sent meanwhile. */
interface Turn {
  problem: SlideProblem
  problemId: string
  since: number
  end: number
}

interface Stroke {
  at: number
  /** Where it begins, if it marks a box. */
  mark?: PenPoint
  /** The problem to which it has submitted an answer. */
  submittedTo?: string
}

/** What one pen has written on one page. */
interface Page {
  penSerial: string
  pageSerial: string
  /** Oldest first. */
  strokes: Stroke[]
  /** By problem id. */
  recognizers: Map<string, AnswerCardRecognizer>
}

export interface Submission extends Pick<Page, 'penSerial' | 'pageSerial'> {
  problemId: string
  result: CardLabel[]
  at: number
  /** Nothing else was written there for this problem. */
  hasOnlyMarks: boolean
  recognizer: AnswerCardRecognizer
}

/** On each page, so that a lesson's notes don't fill the memory. An answer takes a handful. */
const keptStrokes = 200

/**
 * Reads the answers on every page. A mark belongs to the problem whose turn it was when it was made: the client may hear of a
 * problem long after it was sent, and then reads the pages again.
 */
export function createCardReader(onSubmit: (submission: Submission) => void) {
  const pages = new Map<string, Page>()
  /** Oldest first. */
  let turns: Turn[] = []
  /** What the last stroke has submitted. */
  let result: CardLabel[] = []

  function recognizerOf({ recognizers }: Page, problemId: string): AnswerCardRecognizer {
    const submit = (options: CardLabel[]) => void (result = options)
    if (!recognizers.has(problemId)) recognizers.set(problemId, new AnswerCardRecognizer(submit, () => {}))
    return recognizers.get(problemId)!
  }

  /** After its end a problem keeps the pens until the next one is sent. */
  function turnAt(time: number): Turn | undefined {
    const begun = turns.filter(({ since }) => since <= time)
    return begun.findLast(({ end }) => time <= end) ?? begun.at(-1)
  }

  function readPage(page: Page): void {
    const { penSerial, pageSerial, strokes, recognizers } = page
    const withNotes = new Set<string>()
    recognizers.forEach(recognizer => recognizer.clearResult())
    for (const stroke of strokes) {
      const turn = turnAt(stroke.at)
      if (!turn) continue
      const { problem, problemId } = turn
      const recognizer = recognizerOf(page, problemId)
      if (!stroke.mark) withNotes.add(problemId)
      const coords = stroke.mark ? [stroke.mark] : []
      result = []
      // Options that were ticked too late count as soon as there is more time to submit them.
      if (stroke.at <= turn.end || !recognizer.isSubmit(coords))
        recognizer.handleObjectiveProblem(coords, problem)
      if (result.length === 0 || stroke.submittedTo === problemId) continue
      stroke.submittedTo = problemId
      const hasOnlyMarks = !withNotes.has(problemId)
      onSubmit({ penSerial, pageSerial, problemId, result, at: stroke.at, hasOnlyMarks, recognizer })
    }
  }

  return {
    read(penSerial: string, { pageSerial, coords, dt, duration }: StrokeEntry): void {
      const key = [penSerial, pageSerial].join()
      const page: Page = pages.get(key) ?? { penSerial, pageSerial, strokes: [], recognizers: new Map() }
      pages.set(key, page)
      page.strokes.push({ at: dt + duration, mark: isMark(coords) ? coords[0] : undefined })
      page.strokes.splice(0, page.strokes.length - keptStrokes)
      readPage(page)
    },

    /** Takes the time at which a problem was sent or got more time. It may have ended before we heard of it. */
    open(problem: SlideProblem & { id?: Id }, since: number, isOver = false): void {
      const problemId = String(problem.id)
      let turn = turns.find(one => one.since === since && one.problemId === problemId)
      if (!turn) {
        turn = { problem, problemId, since, end: serviceNow() }
        turns = [...turns, turn].sort((one, other) => one.since - other.since)
      }
      if (!isOver) turn.end = Infinity
      pages.forEach(readPage)
    },

    /** Whether no other problem that was sent later is open. */
    isLatest: (problemId: Id, since: number): boolean =>
      turns.every(turn => turn.since <= since || turn.end < Infinity || sameId(turn.problemId, problemId)),

    close(): void {
      for (const turn of turns) turn.end = Math.min(turn.end, serviceNow())
      // The pens may change hands until there is more time.
      for (const { recognizers } of pages.values())
        recognizers.forEach(recognizer => recognizer.setIsAnswered(false))
    },
  }
}
