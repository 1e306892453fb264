/*
 * Registers the short-answer routes and the socket operations by which a teacher shows a problem
 * or shares one answer with the class.
 */
import type { Area } from '../../core/area'
import { sentProblemsOf } from '../problems/problems'
import { addToTimeline } from '../timeline/timeline'
import { shortAnswerRoutes } from './routes'
import { answerAt, shareOf } from './short-answers'
import { teamRoutes } from './team-routes'

export const shortAnswers: Area = {
  routes(routes) {
    shortAnswerRoutes(routes)
    teamRoutes(routes)
  },
  ops(ops) {
    ops.relayFrom('teacher', 'showsproblem')

    ops.teacher('sendsproblem', ({ lesson, person, message: { pid, spid }, answer, broadcast }) => {
      const sent = sentProblemsOf(lesson).get(String(pid))
      // An unknown problem or answer number is ignored without a reply.
      if (!sent || !answerAt(sent, Number(spid))) return
      const shared = shareOf(lesson, pid, spid)
      // A repeated share replies with the existing entry, so the timeline gains no duplicate and
      // the class no second broadcast.
      if (shared) return answer({ op: 'sendsproblem', lessonid: lesson.id, problem: shared })

      const anon = !person.settings.show_user_profile
      const problem = addToTimeline(lesson, { type: 'share', cat: 'subjective', pid, spid, anon })
      broadcast({ op: 'sendsproblem', lessonid: lesson.id, problem })
    })
  },
}
