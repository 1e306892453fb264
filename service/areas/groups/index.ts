/*
 * Puts the console routes and the team pages together and adds the call that lists a lesson's
 * groupings. That list is made for the caller: each entry names the caller's own team.
 */
import type { Area } from '../../core/area'
import { refusal, ServiceError } from '../../core/errors'
import { roleIn } from '../lessons/lessons'
import { consoleRoutes } from './console'
import { groupingsOf, teamOf } from './groups'
import { teamPageRoutes } from './team-pages'

/** Groupings that start during a lesson: random ones, and free ones in which students choose their teams. */
export const groups: Area = {
  routes(routes) {
    consoleRoutes(routes)
    teamPageRoutes(routes)

    routes.signedIn('GET', '/v/lesson/lesson_group_info', ({ world, person, text }) => {
      const lesson = world.lessons.get(text('lesson_id'))
      // An unknown lesson and one in which the caller has no role get the same refusal.
      if (!lesson || roleIn(world, lesson, person) === undefined) {
        throw new ServiceError(refusal.unknownLesson, '您访问的课程不存在或您没有权限访问。')
      }
      // Cancelled groupings are listed too, oldest first, and team_id is undefined while the
      // caller has no team.
      const groupList = groupingsOf(lesson).map(({ group, cat, deleted }) => ({
        group_id: group.id,
        group_name: group.name,
        group_type: cat === 'free' ? (1 as const) : (0 as const),
        team_id: teamOf(group, person)?.id,
        deleted,
      }))
      return { groupList }
    })
  },
}
