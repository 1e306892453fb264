/** Reads the marks that students make on the printed answer card. */
import { ProblemType } from '@/shared/constants'
import { cardLabels, type CardLabel, type PenPoint } from '@/shared/records/pens'
import type { SlideProblem } from '@/shared/records/problem'

type Stroke = readonly PenPoint[]
type Problem = Pick<SlideProblem, 'problemType' | 'pollingCount'>

/** In card units. */
type Box = readonly [left: number, right: number, top: number, bottom: number]
/**
 * Boxes are scaled by this before comparing: the left edge of A, 505, is at 505 × 2.215 = 1118.575
 * in pen units.
 */
const penUnitsPerCardUnit = 2.215

const optionBoxes: Record<CardLabel, Box> = {
  A: [505, 755, 1425, 1675],
  B: [800, 1050, 1425, 1675],
  C: [1090, 1340, 1425, 1675],
  D: [1385, 1635, 1425, 1675],
}
const submitBox: Box = [1725, 2065, 1425, 1675]
const resetBox: Box = [1725, 2065, 1675, 2030]
const emojiBoxes: Record<CardLabel, Box> = {
  A: [415, 825, 2175, 2415],
  B: [825, 1240, 2175, 2415],
  C: [1240, 1655, 2175, 2415],
  D: [1655, 2065, 2175, 2415],
}

/**
 * Both bounds are exclusive, so a point on an edge that two boxes share, such as 1675 between
 * submit and reset, is in neither.
 */
const isBetween = (value: number, from: number, to: number) =>
  from * penUnitsPerCardUnit < value && value < to * penUnitsPerCardUnit

const isInside = (point: PenPoint | undefined, [left, right, top, bottom]: Box) =>
  point !== undefined && isBetween(point.x, left, right) && isBetween(point.y, top, bottom)

/** The label, if more than nine tenths of the stroke lie in the box. */
function labelStroke<Label extends string>(stroke: Stroke, box: Box, label: Label): Label | `FALSE_${Label}` {
  // An empty stroke gives 0 / 0, which is NaN and fails the comparison, so it gets the FALSE
  // label.
  return stroke.filter(point => isInside(point, box)).length / stroke.length > 0.9 ? label : `FALSE_${label}`
}

/**
 * The first point must be inside as well: a stroke that enters from outside is no mark, even with
 * 19 of 20 points in the box.
 */
const marks = (stroke: Stroke, box: Box, label: string) =>
  isInside(stroke[0], box) && labelStroke(stroke, box, label) === label

/** A stroke is tested against the box in which it begins. */
function labelInRow(stroke: Stroke, row: Record<CardLabel, Box>) {
  // Undefined if the stroke begins in no box of the row; the callers then supply their own FALSE
  // label.
  const label = cardLabels.find(label => isInside(stroke[0], row[label]))
  return label && labelStroke(stroke, row[label], label)
}

/**
 * Relies on the prefix, which both a failed box and the fallback labels carry.
 */
const isLabel = (result: string): result is CardLabel => !result.startsWith('FALSE')

/**
 * Emoji boxes are left out, so `isMark` is false for a stroke on an emoji.
 */
const answerBoxes = { ...optionBoxes, SUBMIT: submitBox, RESET: resetBox }

/** Whether the stroke ticks one of the boxes for answers. */
export const isMark = (stroke: Stroke): boolean =>
  Object.entries(answerBoxes).some(([label, box]) => marks(stroke, box, label))

/** Keeps one student's selection until it is submitted. */
export class AnswerCardRecognizer {
  /** In the order of choice. */
  optionList: CardLabel[] = []
  isAnswered = false

  constructor(
    private readonly cb: (options: CardLabel[]) => void,
    private readonly clearDataHint: () => void,
  ) {}

  /**
   * Takes one finished stroke. Reset and submit are tested first, and whatever is neither goes to
   * the options, where a stroke outside the boxes changes nothing.
   */
  handleObjectiveProblem(stroke: Stroke, problem: Problem): void {
    if (this.isReset(stroke)) {
      this.clearResult()
      this.clearDataHint()
    } else if (this.isSubmit(stroke)) {
      // The callback gets a sorted copy, so C then A is reported as A, C. With nothing chosen it
      // gets an empty array.
      this.cb(this.optionList.toSorted())
      this.clearResult()
    } else {
      this.handleOption(stroke, problem)
    }
  }

  getOption = (stroke: Stroke) => labelInRow(stroke, optionBoxes) ?? 'FALSE_OPTION'
  isSubmit = (stroke: Stroke) => marks(stroke, submitBox, 'SUBMIT')
  isReset = (stroke: Stroke) => marks(stroke, resetBox, 'RESET')

  /** True if the stroke marks an option. */
  handleOption(stroke: Stroke, { problemType, pollingCount }: Problem): boolean {
    const label = this.getOption(stroke)
    if (!isLabel(label)) return false
    // Ticking an option again doesn't deselect it. This must precede the polling branch, where a
    // second B would turn A, B into B, B.
    if (this.optionList.includes(label)) return true
    if (problemType === ProblemType.MultipleChoice) this.optionList = [label]
    else if (problemType === ProblemType.MultipleChoiceMA) this.optionList.push(label)
    else if (problemType === ProblemType.Polling) {
      // The oldest choice makes room: with a count of 2, A, B and then C leaves B, C. Without a
      // count, or with 0, there is no limit.
      if (pollingCount && this.optionList.length >= pollingCount) this.optionList.shift()
      this.optionList.push(label)
    }
    return true
  }

  clearResult(): void {
    this.optionList = []
  }

  setIsAnswered(isAnswered: boolean): void {
    this.isAnswered = isAnswered
  }
}

/** Reports each emoji that one student marks at most once in 500 ms. */
export class EmojiCounter {
  /**
   * Counts by label since the last flush. FALSE labels are counted too, but never reported.
   */
  private emojiResult: Partial<Record<ReturnType<EmojiCounter['getEmoji']>, number>> = {}
  /**
   * Runs from construction on, so the owner must call `stop` or the interval keeps going.
   */
  private readonly timer = setInterval(() => this.flush(), 500)

  constructor(private readonly cb: (emoji: CardLabel) => void) {}

  handleEmoji(stroke: Stroke): void {
    const label = this.getEmoji(stroke)
    this.emojiResult[label] = (this.emojiResult[label] ?? 0) + 1
  }

  getEmoji = (stroke: Stroke) => labelInRow(stroke, emojiBoxes) ?? ('FALSE_EMOJI' as const)

  /**
   * Marks made since the last flush are not reported any more.
   */
  stop(): void {
    clearInterval(this.timer)
  }

  private flush(): void {
    // Filtering `cardLabels` sets the order of the reports, whatever the order of the marks, and
    // turns several marks of one emoji into one report.
    const marked = cardLabels.filter(label => this.emojiResult[label])
    // Emptied before the callbacks run, so an emoji handled during one of them counts for the next
    // batch.
    this.emojiResult = {}
    marked.forEach(label => this.cb(label))
  }
}
