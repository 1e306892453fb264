/*
 * Lets teachers page through, count and open the answers to a short-answer problem, and lets
 * others in the lesson open a single answer once it is shared. Each route first resolves the
 * problem, which also refuses other problem types, and then leaves the shape of the reply to the
 * helpers.
 */
import { teaches } from '@/shared/constants'
import { refusal, ServiceError } from '../../core/errors'
import type { Router } from '../../core/router'
import { roleIn } from '../lessons/lessons'
import { invalid } from '../presentations/presentations'
import { countedAnswers } from '../problems/problems'
import {
  anonymousAnswer,
  answerAt,
  answerPage,
  shareOf,
  shortAnswerProblem,
  singleAnswer,
  teamHistory,
} from './short-answers'

export function shortAnswerRoutes(routes: Router): void {
  routes.teaching('GET', '/api/v3/lesson/problem/subj-list', ({ world, lesson, text, number }) => {
    const sent = shortAnswerProblem(lesson, text('problem_id'))
    // Without last_index the page starts at the newest answer, because a negative number sets no
    // limit.
    return answerPage(world, sent, number('last_index') ?? -1, number('size') ?? 20)
  })

  routes.teaching('GET', '/api/v3/lesson/problem/subj-list-count', ({ lesson, text }) => ({
    count: countedAnswers(shortAnswerProblem(lesson, text('problem_id'))).length,
  }))

  routes.teaching('GET', '/api/v3/lesson/problem/group/subjective/list', ({ lesson, text }) => ({
    list: teamHistory(shortAnswerProblem(lesson, text('problem_id')), text('team_id')),
  }))

  routes.inLesson('GET', '/api/v3/lesson/problem/subj-result', ({ world, lesson, person, text, number }) => {
    const sent = shortAnswerProblem(lesson, text('problem_id'))
    const answer = answerAt(sent, number('index'))
    if (!answer) throw invalid('答案不存在')
    // Teachers get the answer with its author, before any look at the timeline.
    if (teaches(roleIn(world, lesson, person))) return singleAnswer(world, sent, answer)

    const share = shareOf(lesson, sent.id, answer.index)
    if (!share) throw new ServiceError(refusal.notAllowed, '老师没有分享这个答案')
    // The flag stored with the share decides, not the author's or teacher's present settings.
    return share.anon ? anonymousAnswer(answer) : singleAnswer(world, sent, answer)
  })
}
