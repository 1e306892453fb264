import type { Id } from './id'

/** Types of the exercise library's problems. They are numbered apart from those of slides. */
export const ExerciseType = {
  SingleChoice: 1,
  MultipleChoice: 2,
  Polling: 3,
  FillBlank: 4,
  ShortAnswer: 5,
  Judgement: 6,
} as const
export type ExerciseType = (typeof ExerciseType)[keyof typeof ExerciseType]

/** A problem of the exercise library. Its body, options, answers and remark are rich text (HTML). */
export interface LibraryProblem {
  ProblemType: ExerciseType
  /** From 1 to 5. */
  difficulty?: number
  Body?: string
  Options?: { key: string; value: string }[]
  /** Keys of the right options. */
  Answer?: string[]
  Blanks?: { Answers: string[]; [field: string]: unknown }[]
  OrderInsensitive?: boolean
  /** Votes: 0 for one choice, 1 for up to `PollingCount`. */
  voteMode?: number
  PollingCount?: number
  HasRemark?: boolean
  Remark?: string
  /** Where the library has it from. */
  source?: string
  [field: string]: unknown
}

export interface LibraryEntry {
  problem_id: Id
  content: LibraryProblem
}
