import { useTimers } from '@/renderer/common/use-timers'
import { useLessonSession } from '@/renderer/features/lesson/lesson-session'
import { deployment } from '@/shared/deployment'
import type { StrokeEntry } from '@/shared/records/pens'
import { isOutsideBoxes } from './answer-card'
import { useAnswerCards } from './use-answer-cards'
import { useWrittenAnswers } from './use-written-answers'

interface PenStroke {
  penSerial: string
  stroke: StrokeEntry
}

/** By then, a student who is writing on paper has written outside the card's boxes. */
const settlingTime = 3000

/**
 * Tells marks on the answer card from writing on paper. The card is one page, whose address the deployment names.
 *
 * Without it, a page is paper for a pen that has written outside the card's boxes on it, and a mark waits a while before it
 * is read. So we cannot know
 * - a card on which the student has scribbled beside the boxes: it is not read any more
 * - a new sheet on which the student writes only where the card has boxes: that is read as marks, and is missing in a written
 *   answer if nobody has written elsewhere on such a sheet
 */
export function useStrokeSorter() {
  const { onLeave } = useLessonSession()
  const { after } = useTimers()
  const unread = new Set<() => void>()
  // Before the cards send what the service has not taken yet.
  onLeave(() => unread.forEach(read => read()))
  const cards = useAnswerCards()
  const writing = useWrittenAnswers()
  /** The pens for which a page is paper, by the page's address. */
  const paper = new Map<string, Set<string>>()
  /** Marks that belong to the open written answer if their page is paper. */
  let undecided: PenStroke[] = []

  const isPaper = ({ penSerial, stroke }: PenStroke) => paper.get(stroke.pageSerial)?.has(penSerial) ?? false

  function recordIf(isWriting: (one: PenStroke) => boolean): void {
    undecided.filter(isWriting).forEach(({ penSerial, stroke }) => writing.record(penSerial, stroke))
    undecided = undecided.filter(one => !isWriting(one))
  }

  function sort(penSerial: string, stroke: StrokeEntry): void {
    const { pageSerial, coords } = stroke
    const readMark = cards.takeMark(penSerial, stroke)
    if (deployment.answerCardPage) {
      if (pageSerial === deployment.answerCardPage) readMark()
      else writing.record(penSerial, stroke)
      return
    }

    const one = { penSerial, stroke }
    if (writing.isOpen()) undecided.push(one)
    // A tick on the card may miss its box by a little.
    if (isOutsideBoxes(coords)) paper.set(pageSerial, new Set(paper.get(pageSerial)).add(penSerial))
    if (isPaper(one)) return recordIf(isPaper)
    const read = () => void (unread.delete(read) && !isPaper(one) && readMark())
    unread.add(read)
    after(settlingTime, read)
  }

  async function closeAnswer(): Promise<void> {
    // All copies of a sheet have the same address.
    recordIf(({ stroke }) => paper.has(stroke.pageSerial))
    undecided = []
    await writing.close()
  }

  return { sort, openAnswer: writing.open, closeAnswer }
}
