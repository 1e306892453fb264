import type { Area } from '../../story/area'
import { rules } from './rules'
import { students } from './students'
import { teacher } from './teacher'

/** Papers: the teacher hands them out and collects them, and students fill them in on the service's page. */
export const papers: Area = { actions: [...teacher, ...students], rules }
