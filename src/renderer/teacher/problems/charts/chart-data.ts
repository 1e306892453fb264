import type { LabelCount } from '@/shared/endpoints/problems'

/** The result page's own names for the problem types. */
export type TypeName =
  'SingleChoice' | 'MultipleChoice' | 'MultipleChoiceMA' | 'Polling' | 'FillBlank' | 'Judgement'

export interface Bar extends LabelCount {
  isRight: boolean
}

export interface ChoiceChart {
  /** The whole class, for which every track stands. */
  members: number
  /** Those who have answered. */
  total: number
  problemtype: TypeName
  graph: Bar[]
  /** Those whose answer is entirely right. */
  maRightCount: number
  showAnswer: boolean
}

export interface BlankChart {
  members: number
  total: number
  /** Those who have every blank right. */
  correctNum: number
  /** For each blank, its correct answer and how many gave it. */
  graph: LabelCount[]
  /** The other answers, by the blank's index. */
  blankDetail: Record<string, LabelCount[]>
  orderInsensitive: boolean
  showAnswer: boolean
  /** The blank that is shown; -1 for the overall view. */
  curTab: number
}

export type Tone = 'blue' | 'grey' | 'green' | 'track'

/** A whole percentage. Multiplying first keeps exact halves exact. */
export const formatRate = (count: number, members: number) =>
  members ? Math.round((count * 100) / members) : 0

export interface ChoiceRow extends LabelCount {
  rate: number
  tone: Tone
  /** The label stands on a blue disc. */
  isMarkedRight: boolean
  showsRatio: boolean
}

/** The rows or columns of a choice chart. The all-correct one, which has no label, is green. */
export function choiceRows({
  graph,
  members,
  problemtype,
  maRightCount,
  showAnswer,
}: ChoiceChart): ChoiceRow[] {
  const isPoll = problemtype === 'Polling'
  const rows = graph.map(({ label, count, isRight }): ChoiceRow => {
    const isMarkedRight = isRight && showAnswer && !isPoll
    return {
      label,
      count,
      rate: formatRate(count, members),
      tone: isPoll || isMarkedRight ? 'blue' : 'grey',
      isMarkedRight,
      showsRatio: isMarkedRight && problemtype === 'SingleChoice',
    }
  })
  if (problemtype !== 'MultipleChoiceMA') return rows
  const rate = formatRate(maRightCount, members)
  return [
    { label: '', count: maRightCount, rate, tone: 'green', isMarkedRight: false, showsRatio: showAnswer },
    ...rows,
  ]
}

export const isTabbed = ({ graph, orderInsensitive }: Pick<BlankChart, 'graph' | 'orderInsensitive'>) =>
  graph.length > 1 && !orderInsensitive

const byCount = (one: LabelCount, other: LabelCount) => other.count - one.count

/** The rows of the fill-in chart's current view. While the answer is hidden, their order does not give it away. */
export function blankRows(chart: BlankChart): (LabelCount & { isCorrect?: boolean })[] {
  const { graph, blankDetail, curTab, showAnswer } = chart
  const correct = graph.map(entry => ({ ...entry, isCorrect: true }))
  if (isTabbed(chart) && curTab < 0) return correct

  const blank = Math.max(curTab, 0)
  if (blank >= graph.length) return []
  const isPooled = graph.length > 1 && curTab < 0
  const rows = [
    ...(isPooled ? correct.sort(byCount) : [correct[blank]!]),
    ...(blankDetail[isTabbed(chart) ? blank : 0] ?? []),
  ]
  return showAnswer ? rows : rows.filter(({ count }) => count > 0).sort(byCount)
}
