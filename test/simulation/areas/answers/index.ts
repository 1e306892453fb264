import type { Area } from '../../story/area'
import { questions } from './questions'
import { replies } from './replies'
import { rules } from './rules'

/** Questions, and the students' answers. */
export const answers: Area = { actions: [...questions, ...replies], rules }
