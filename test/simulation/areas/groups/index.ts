import type { Area } from '../../story/area'
import { rules } from './rules'
import { students } from './students'
import { teacher } from './teacher'

/** Groups that are drawn, and answer together. The questions are those of the area `answers`. */
export const groups: Area = { actions: [...teacher, ...students], rules }
