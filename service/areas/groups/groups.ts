/*
 * Keeps the groupings of each lesson and the rules for filling their teams. A grouping starts
 * open, takes students through joinTeam while its group is active, and closes when finishGrouping
 * has placed the rest. The lesson's list and the classroom hold the same group object, so a change
 * to its teams shows in both.
 */
import { randomInt } from 'node:crypto'
import { Roles } from '@/shared/constants'
import { refusal, ServiceError } from '../../core/errors'
import { perLesson } from '../../core/state'
import type { World } from '../../core/world'
import type { Group } from '../classrooms/classrooms'
import { roleIn, type Lesson } from '../lessons/lessons'
import type { Person } from '../people/people'
import { studentsIn } from '../problems/problems'

type Team = Group['teams'][number]

/** A grouping that was started during a lesson. Until it is cancelled, its classroom has it too. */
export interface Grouping {
  group: Group
  cat: 'random' | 'free'
  teamSize: number
  deleted: boolean
}

/** Oldest first. */
export const groupingsOf = perLesson((): Grouping[] => [])

/**
 * Gives undefined without a person, so callers can pass on a member who may have none.
 */
export const teamOf = ({ teams }: Group, person?: Pick<Person, 'id'>) =>
  teams.find(({ members }) => person && members.includes(person.id))

export const canJoin = (world: World, lesson: Lesson, person: Person) =>
  roleIn(world, lesson, person) === Roles.STUDENT

/**
 * Names count up from the teams that exist: the third is 第3组. The team starts empty, and the
 * caller has to add the first member.
 */
function addTeam(world: World, { teams }: Group): Team {
  const team = { id: world.newId(), name: `第${teams.length + 1}组`, members: [] }
  teams.push(team)
  return team
}

/** A random grouping is complete at once. */
export function startGrouping(
  world: World,
  lesson: Lesson,
  cat: Grouping['cat'],
  teamSize: number,
): Grouping {
  // The number counts all earlier groupings of the lesson, of either kind and cancelled ones too,
  // so names don't repeat after a cancellation.
  const name = `${cat === 'free' ? '自由分组' : '随机分组'} ${groupingsOf(lesson).length + 1}`
  const grouping = {
    group: { id: world.newId(), name, active: true, teams: [] },
    cat,
    teamSize,
    deleted: false,
  }
  groupingsOf(lesson).push(grouping)
  world.classrooms.get(lesson.classroomId)!.groups.push(grouping.group)
  if (cat === 'random') finishGrouping(world, lesson, grouping)
  return grouping
}

/** Puts every student who is present and has no team yet into one, at random. */
export function finishGrouping(world: World, lesson: Lesson, { group, teamSize }: Grouping): void {
  // Students who chose a team in a free grouping keep it.
  const left = studentsIn(world, lesson).filter(person => !teamOf(group, person))
  while (left.length > 0) {
    // Teams with room are filled before a new one is added. With size 4, six students and no teams
    // yet, the first team gets 4 and the second 2.
    const team = group.teams.find(({ members }) => members.length < teamSize) ?? addTeam(world, group)
    // Taking a random student out of the list shortens it by one each turn, which ends the loop.
    team.members.push(left.splice(randomInt(left.length), 1)[0]!.id)
  }
  // From here on joinTeam refuses everyone.
  group.active = false
}

export function cancelGrouping(world: World, lesson: Lesson, grouping: Grouping): void {
  const classroom = world.classrooms.get(lesson.classroomId)!
  // The classroom loses the group, but the lesson keeps the grouping, marked as deleted, so that
  // clients can still be told of it.
  classroom.groups = classroom.groups.filter(group => group !== grouping.group)
  grouping.deleted = true
}

/** Joins the team with this id, or founds a new one. */
export function joinTeam(world: World, { group, teamSize }: Grouping, person: Person, teamId?: number): Team {
  // Both checks on the grouping and the person come before addTeam, so a refused student leaves no
  // empty team behind.
  if (!group.active) throw new ServiceError(refusal.notAllowed, '分组已结束')
  if (teamOf(group, person)) throw new ServiceError(refusal.notAllowed, '你已经加入了小组')
  const team = teamId === undefined ? addTeam(world, group) : group.teams.find(({ id }) => id === teamId)
  if (!team || team.members.length >= teamSize) throw new ServiceError(refusal.notAllowed, '小组不存在或已满')
  team.members.push(person.id)
  return team
}
