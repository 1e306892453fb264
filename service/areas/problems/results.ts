/** The results of choices, votes and blanks, computed from the answers given. */
import { ProblemType } from '@/shared/constants'
import type {
  BlankAnswerDetail,
  ChoiceAnswerDetail,
  LabelCount,
  ProblemHistogram,
  ResultStudent,
} from '@/shared/endpoints/problems'
import { optionLabels, type SlideProblem } from '@/shared/records/problem'
import type { Person } from '../people/people'
import type { Answer, SentProblem } from './problems'

type Blank = NonNullable<SlideProblem['blanks']>[number]

/**
 * The result of a short answer is an object and not a list, so it yields no texts.
 */
const textsOf = ({ result }: Answer) => (Array.isArray(result) ? result : [])
/**
 * Sorts a copy, because `sort` would otherwise reorder the answer stored in the problem.
 */
const correctLabels = (problem: SlideProblem) => [...(problem.answer ?? [])].sort()
const resultStudent = ({ name, schoolNumber }: Person): ResultStudent => ({ name, userId: schoolNumber })

/**
 * With `fuzzyMatch` the given text need only contain a right answer: 'pure water' passes for
 * 'water', but 'wat' does not. Case is folded on both sides unless the blank is case-sensitive.
 */
function accepts({ answers, caseSensitive, fuzzyMatch }: Blank, text: string): boolean {
  const fold = (value: string) => (caseSensitive ? value : value.toLowerCase())
  return answers.some(right => (fuzzyMatch ? fold(text).includes(fold(right)) : fold(text) === fold(right)))
}

/** For each text, the index of the blank that it fills correctly, or -1. No blank is filled twice. */
function matchBlanks({ blanks = [], orderInsensitive }: SlideProblem, texts: string[]): number[] {
  const matched: number[] = []
  for (const [position, text] of texts.entries()) {
    // In free order each text takes the first accepting blank that no earlier text took. In fixed
    // order a text can fill only the blank at its own position.
    const isFree = (n: number) => (orderInsensitive ? !matched.includes(n) : n === position)
    matched.push(text ? blanks.findIndex((blank, n) => isFree(n) && accepts(blank, text)) : -1)
  }
  return matched
}

/**
 * There is no partial credit: one unmatched blank or one missing label makes the whole answer
 * wrong. Labels are compared as joined text, so the stored ones must be in sorted order, like the
 * correct ones.
 */
export function isCorrect(problem: SlideProblem, answer: Answer): boolean {
  if (problem.problemType === ProblemType.ShortAnswer) return false
  if (problem.problemType === ProblemType.FillBlank)
    return !matchBlanks(problem, textsOf(answer)).includes(-1)
  return textsOf(answer).join() === correctLabels(problem).join()
}

export function histogram({ problem, answers }: SentProblem, checkInCount: number): ProblemHistogram {
  const given = [...answers.values()]
  const counts = {
    checkInCount,
    finishedCount: given.length,
    correctCount: given.filter(answer => isCorrect(problem, answer)).length,
  }
  if (problem.problemType === ProblemType.FillBlank) return { ...counts, ...blankCounts(problem, given) }
  // An answer with several labels counts in several bars, so the bars may add up to more than
  // `finishedCount`.
  const graph = optionLabels(problem).map(label => ({
    label,
    count: given.filter(answer => textsOf(answer).includes(label)).length,
  }))
  return { ...counts, answer: correctLabels(problem), graph }
}

function blankCounts(problem: SlideProblem, given: Answer[]) {
  const { blanks = [], orderInsensitive = false } = problem
  const graph = blanks.map(blank => ({ label: blank.answers.join('; '), count: 0 }))
  const answerDistribution: Record<string, LabelCount[]> = {}
  for (const texts of given.map(textsOf)) {
    for (const [position, blank] of matchBlanks(problem, texts).entries()) {
      // `blank` is the blank that was filled, which in free order may differ from the position of
      // the text. Unmatched texts then belong to no blank, so they are all gathered under 0.
      if (blank >= 0) graph[blank]!.count++
      else tally((answerDistribution[orderInsensitive ? 0 : position] ??= []), texts[position]!)
    }
  }
  for (const others of Object.values(answerDistribution)) others.sort((one, other) => other.count - one.count)
  return { answer: [], graph, answerDistribution, orderInsensitive }
}

/**
 * Labels are compared exactly, so 'Fe' and 'fe' get separate entries.
 */
function tally(counts: LabelCount[], label: string): void {
  const entry = counts.find(known => known.label === label)
  if (entry) entry.count++
  else counts.push({ label, count: 1 })
}

export function choiceDetail({ problem, answers }: SentProblem, students: Person[]): ChoiceAnswerDetail {
  const groups = new Map<string, ChoiceAnswerDetail['distribution'][number]>()
  for (const answer of answers.values()) {
    const option = textsOf(answer).join('')
    const status = isCorrect(problem, answer) ? 'correct' : 'incorrect'
    // Equal labels always have equal status, so the first answer of a group can set it for the
    // rest.
    if (!groups.has(option)) groups.set(option, { option, status, students: [] })
    groups.get(option)!.students.push(problem.anonymous ? anonymous : resultStudent(answer.person))
  }
  // `answers` is keyed by person id, while `userId` in the output is the school number, so the
  // filter must run before the mapping.
  return {
    display: correctLabels(problem).join(''),
    distribution: [...groups.values()],
    unfinished: students.filter(({ id }) => !answers.has(id)).map(resultStudent),
  }
}

/**
 * One shared object stands for every anonymous voter. It is added once per vote, so the length of
 * `students` still gives the count.
 */
const anonymous: ResultStudent = { name: '匿名', userId: '' }

export const blankDetail = ({ problem, answers }: SentProblem): BlankAnswerDetail => ({
  correct: [...answers.values()]
    .filter(answer => isCorrect(problem, answer))
    .map(({ person }) => resultStudent(person)),
})
