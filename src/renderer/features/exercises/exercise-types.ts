/*
 * Holds the fixed choices for exercises: the types with their translation keys, as an ordered list
 * and as a map for lookup by type, and the levels 1 to 5.
 */
import type { PlainKey } from '@/renderer/ui/i18n'
import { ExerciseType } from '@/shared/records/exercise'

/** In the order in which they are listed. */
export const exerciseTypes: [ExerciseType, PlainKey][] = [
  [ExerciseType.SingleChoice, 'addin.singlechoice'],
  [ExerciseType.MultipleChoice, 'addin.multiplechoice'],
  [ExerciseType.Polling, 'addin.polling'],
  [ExerciseType.FillBlank, 'addin.fillblank'],
  [ExerciseType.ShortAnswer, 'addin.shortanswer'],
  [ExerciseType.Judgement, 'addin.judgement'],
]
export const typeNames = new Map(exerciseTypes)

export const levels = [1, 2, 3, 4, 5]
