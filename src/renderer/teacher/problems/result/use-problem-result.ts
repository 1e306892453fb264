/*
 * Polls the server for a problem's figures and turns the replies into one result object. Each
 * cycle fetches the histogram, then the blank or choice detail according to the type, and
 * blankResult or choiceResult joins the two. Cycles can overlap, so two counters keep an older one
 * from replacing a newer. A failed request leaves the last result in place.
 */
import { API } from '@/renderer/common/api'
import { callService } from '@/renderer/common/call-service'
import type {
  ChoiceAnswerDetail,
  LabelCount,
  ProblemHistogram,
  ResultStudent,
} from '@/shared/endpoints/problems'
import { useIntervalFn } from '@vueuse/core'
import { ref, shallowRef } from 'vue'
import type { Bar, TypeName } from '../charts/chart-data'

export interface AnsweringStudent extends ResultStudent {
  /** The chosen labels, run together. */
  option?: string
}

/**
 * One shape for both kinds of problem; the fields of the other kind keep the empty values from
 * counts.
 */
export interface ProblemResult {
  total: number
  members: number
  /** Those whose answer is entirely right. */
  correctNum: number
  // Choices
  bars: Bar[]
  /** The right answer, and the answers given. */
  display: string
  answers: string[]
  answered: AnsweringStudent[]
  unfinished: AnsweringStudent[]
  // Blanks
  blanks: LabelCount[]
  blankDetail: Record<string, LabelCount[]>
  orderInsensitive: boolean
}

/**
 * A type that is not listed, such as 1, falls back to SingleChoice in useProblemResult.
 */
const typeNames: Record<number, TypeName> = {
  2: 'MultipleChoice',
  3: 'Polling',
  4: 'FillBlank',
  6: 'Judgement',
}
const refreshInterval = 1500

/** Fetches an objective problem's result now and every 1.5 s. It is undefined until the first cycle is complete. */
export function useProblemResult(problem_id: string, type: number) {
  const problemtype = ref<TypeName>(typeNames[type] ?? 'SingleChoice')
  const result = shallowRef<ProblemResult>()
  // The number of the latest cycle begun; shown holds that of the cycle on display. If cycle 5 is
  // shown before cycle 4 is complete, 4 is less than 5 and is dropped.
  let started = 0
  let shown = 0

  async function getProblemResult(): Promise<void> {
    const cycle = ++started
    const reply = await callService('GET', API.problem.problem_histogram, { problem_id })
    if (!reply.ok) return
    const histogram: Partial<ProblemHistogram> = reply.data
    // Decided before the detail arrives, and lasting: no later cycle turns the type back.
    if (problemtype.value === 'MultipleChoice' && (histogram.answer?.length ?? 0) > 1) {
      problemtype.value = 'MultipleChoiceMA'
    }

    function show(next: ProblemResult): void {
      // A newer reply has overtaken this one.
      if (cycle < shown) return
      shown = cycle
      result.value = next
    }

    if (problemtype.value === 'FillBlank') {
      const { data } = await callService('GET', API.problem.problem_blank_detail, { problem_id })
      if (data) show(blankResult(histogram, data.correct.length))
    } else {
      const { data } = await callService('GET', API.problem.problem_choice_detail, { problem_id })
      if (data) show(choiceResult(histogram, data))
    }
  }

  // The interval ends with the scope that called this.
  useIntervalFn(() => void getProblemResult(), refreshInterval, { immediateCallback: true })
  return { problemtype, result }
}

/**
 * More students can have finished than checked in. With 12 finished and 10 checked in, members is
 * 12, so total never exceeds it.
 */
function counts({ finishedCount = 0, checkInCount = 0 }: Partial<ProblemHistogram>): ProblemResult {
  return {
    total: finishedCount,
    members: Math.max(finishedCount, checkInCount),
    correctNum: 0,
    bars: [],
    display: '',
    answers: [],
    answered: [],
    unfinished: [],
    blanks: [],
    blankDetail: {},
    orderInsensitive: false,
  }
}

function blankResult(histogram: Partial<ProblemHistogram>, correctNum: number): ProblemResult {
  return {
    ...counts(histogram),
    correctNum,
    blanks: histogram.graph ?? [],
    blankDetail: histogram.answerDistribution ?? {},
    orderInsensitive: Boolean(histogram.orderInsensitive),
  }
}

function choiceResult(histogram: Partial<ProblemHistogram>, detail: ChoiceAnswerDetail): ProblemResult {
  const { display, distribution, unfinished } = detail
  // Gives each student the option of their group, so the bars below can be counted student by
  // student.
  const answered = distribution.flatMap(({ option, students }) =>
    students.map(student => ({ ...student, option })),
  )
  // A student who chose AB counts for both A and B, so the bars can add up to more than the total.
  // Without a group marked correct, correctNum is 0.
  return {
    ...counts(histogram),
    correctNum: distribution.find(({ status }) => status === 'correct')?.students.length ?? 0,
    bars: (histogram.graph ?? []).map(({ label }) => ({
      label,
      count: answered.filter(({ option }) => option.includes(label)).length,
      isRight: histogram.answer?.includes(label) ?? false,
    })),
    display,
    answers: distribution.map(({ option }) => option).sort(),
    answered,
    unfinished,
  }
}
