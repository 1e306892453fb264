import { perLesson } from '../../core/state'

/** The ids of the lesson's blackboards, as text. */
export const boardsOf = perLesson(() => new Set<string>())
