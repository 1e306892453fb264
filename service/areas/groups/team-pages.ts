/*
 * Serves the page on which students see the teams of a grouping and join or found one. Reading and
 * joining both start with findGrouping, which resolves the id and checks that the caller has a
 * role in the lesson. Whether a join is allowed is then decided by canJoin and joinTeam.
 */
import { refusal, ServiceError } from '../../core/errors'
import { goTo, type Router, type SignedInCall } from '../../core/router'
import { roleIn } from '../lessons/lessons'
import { canJoin, groupingsOf, joinTeam, teamOf } from './groups'

/** What the team page shows. */
export interface GroupingView {
  name: string
  teamSize: number
  canJoin: boolean
  ownTeamId?: number
  teams: { id: number; name: string; members: { name: string; avatar: string }[] }[]
}

/** `id` is that of a grouping or of one of its teams, in a lesson of the caller's classrooms. */
function findGrouping({ world, person, number }: SignedInCall) {
  const id = number('id')
  for (const lesson of world.lessons.values()) {
    // Cancelled groupings are passed over, so their old links end in the refusal below.
    const grouping = groupingsOf(lesson).find(
      ({ group, deleted }) => !deleted && (group.id === id || group.teams.some(team => team.id === id)),
    )
    // Without a role the search goes on, and the caller ends up with the same refusal as for an
    // unknown id.
    if (grouping && roleIn(world, lesson, person) !== undefined) return { lesson, grouping }
  }
  throw new ServiceError(refusal.notAllowed, '分组不存在或已取消')
}

function viewOf(call: SignedInCall): GroupingView {
  const { world, person } = call
  const { lesson, grouping } = findGrouping(call)
  const { group, teamSize } = grouping
  const memberOf = (id: number) => ({
    name: world.people.get(id)!.name,
    avatar: world.people.get(id)!.avatar,
  })
  // canJoin only says that the grouping is open and the caller is a student. It stays true for one
  // who already has a team, so the page needs ownTeamId as well, and a full team is told by
  // comparing its members with teamSize.
  return {
    name: group.name,
    teamSize,
    canJoin: Boolean(group.active) && canJoin(world, lesson, person),
    ownTeamId: teamOf(group, person)?.id,
    teams: group.teams.map(team => ({ ...team, members: team.members.map(memberOf) })),
  }
}

/** The web pages behind a student's group card, and their calls. */
export function teamPageRoutes(routes: Router): void {
  // Both paths lead to one page, which passes the id on to the calls below.
  for (const path of ['/team/join/{id}', '/team/studentteam/{id}']) {
    routes.open('GET', path, call => goTo(call, `${call.request.base}/team/?id=${call.number('id')}`))
  }

  routes.signedIn('GET', '/team/calls/{id}', viewOf)

  routes.signedIn('POST', '/team/calls/{id}', call => {
    const { lesson, grouping } = findGrouping(call)
    // Teachers get past findGrouping, since they have a role in the lesson, so they must be
    // stopped here.
    if (!canJoin(call.world, lesson, call.person))
      throw new ServiceError(refusal.notAllowed, '只有学生可以加入小组')
    // Without a teamId this founds a new team.
    joinTeam(call.world, grouping, call.person, call.number('teamId'))
  })
}
