import { SummaryTaskState } from '@/shared/ai-constants'
import type { Area } from '../../core/area'
import { speechTasksOf, summaryStateOf } from '../speech/tasks'
import { summarise } from './mind-map'

/** What was taught, as mind maps. There is a part for each speech task whose summary is ready. */
export const lessonSummary: Area = {
  routes(routes) {
    routes.teaching('POST', '/api/v3/ai-lesson-companion/query-lesson-summary', ({ lesson }) => {
      const parts = speechTasksOf(lesson)
        .filter(task => summaryStateOf(task) === SummaryTaskState.COMPLETED)
        // The client's calls can overtake each other.
        .map(({ sentences }) => [...sentences].sort(([a], [b]) => a - b).map(([, text]) => text))
      return parts.length > 0 ? summarise(lesson.title, parts) : null
    })
  },
}
