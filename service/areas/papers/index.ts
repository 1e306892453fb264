import type { Area } from '../../core/area'
import { quizPageRoutes } from './quiz-page'
import { phoneRoutes, studentRoutes, teacherRoutes } from './routes'
import { seedPapers } from './seed'
import { takingQuizzes } from './taking-quizzes'

export const papers: Area = {
  routes(routes) {
    teacherRoutes(routes)
    studentRoutes(routes)
    phoneRoutes(routes)
    quizPageRoutes(routes)
  },
  ops(ops) {
    // Echoed to the sender too: the result page opens and closes on these.
    ops.teacher('postquizresult', ({ broadcast }) => broadcast())
    ops.teacher('closequizresult', ({ broadcast }) => broadcast())
  },
  seed: seedPapers,
  behaviours: { takingQuizzes },
}
