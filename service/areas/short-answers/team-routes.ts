/*
 * Answers two questions of a student in a lesson: how the own team stands with a group problem,
 * and who belongs to a given team. The first reads the answers stored with the problem, the second
 * searches the teams of the lesson's classrooms.
 */
import { sameId } from '@/shared/records/id'
import type { Router } from '../../core/router'
import { classroomsOf } from '../lessons/lessons'
import { invalid } from '../presentations/presentations'
import { answerOf } from '../problems/problems'
import { resultOf, shortAnswerProblem } from './short-answers'

/** What a student needs to answer for a team. */
export function teamRoutes(routes: Router): void {
  routes.inLesson('GET', '/api/v3/lesson/problem/group/subjective/status', ({ lesson, person, text }) => {
    const sent = shortAnswerProblem(lesson, text('problem_id'))
    const { group, answers } = sent
    const own = answerOf(sent, person)
    // The problem must have been sent to a group, and to the very one that the client names.
    if (!group || !sameId(group.id, text('group_id'))) throw invalid('分组不存在')
    const team = group.teams.find(({ members }) => members.includes(person.id))
    // In a team the newest answer of any member counts, so lastResult may be a teammate's while
    // userAnswered is still false. Without a team only the student's own answer is looked at.
    const last = team ? [...answers.values()].findLast(answer => answer.team === team) : own
    return {
      teamInfo: { teamId: team?.id ?? 0 },
      userAnswered: own !== undefined,
      user_force_temp_team: false,
      lastResult: last && {
        result: resultOf(last),
        lastAnswerUserId: last.person.identityId,
        lastAnswerUserName: last.person.name,
        submitTime: last.submittedAt,
      },
    }
  })

  routes.inLesson('GET', '/api/v3/group/team/detail', ({ world, lesson, text }) => {
    // Goes through the teams of every group, since the request gives only a team id.
    const team = classroomsOf(world, lesson)
      .flatMap(({ groups }) => groups.flatMap(({ teams }) => teams))
      .find(({ id }) => sameId(id, text('team_id')))
    if (!team) throw invalid('小组不存在')
    const members = team.members.map(id => world.people.get(id)!)
    return {
      teamName: team.name,
      memberCount: members.length,
      memberList: members.map(({ avatar, name }) => ({ avatar, userName: name })),
    }
  })
}
