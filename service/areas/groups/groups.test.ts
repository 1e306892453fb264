/*
 * Takes one free grouping with teams of one through its whole life: founding, refused joins,
 * finishing and cancelling. It acts through the calls and pushed messages that clients use. The
 * steps build on each other, so their order matters.
 */
import { expect, it } from 'vitest'
import { refusal } from '../../core/errors'
import { control, inLesson, useService } from '../../test-service'
import type { GroupingView } from './team-pages'

useService()

it('lets students form teams up to their size, places the rest at the end, and remembers a cancellation', async () => {
  const teacher = await inLesson('陈志远', 'addin')
  const [founder, late] = [await inLesson('王梓涵', 'student'), await inLesson('Priya Nair', 'student')]
  const lessonId = teacher.lessonid
  const { groupId } = await control('group', { lessonId, cat: 'free', size: 1 })
  const path = `/team/calls/${String(groupId)}`
  const info = async () => (await late.caller.get(`/v/lesson/lesson_group_info?lesson_id=${lessonId}`)).data

  // A body without a team id founds a new team.
  await founder.caller.post(path, {})
  const { ownTeamId: teamId } = (await founder.caller.get<GroupingView>(path)).data
  // Each is refused for another reason: the teacher isn't a student, the founder already has a
  // team, and the last student finds it full with 1 of 1.
  for (const { caller } of [teacher, founder, late]) {
    expect(await caller.post(path, { teamId })).toMatchObject({ code: refusal.notAllowed })
  }

  await control('group/finish', { lessonId })
  expect(await founder.line.next('finishgroup')).toMatchObject({ teamid: teamId })
  const { teamid } = await late.line.next('finishgroup')
  // The founder's team has no room, so finishing had to add a second team for the late student.
  expect(teamid).not.toBe(teamId)
  expect(await info()).toMatchObject({ groupList: [{ team_id: teamid, group_type: 1, deleted: false }] })

  await control('group/cancel', { lessonId })
  // A cancelled grouping stays in the lesson's list with its flag set, while the team page no
  // longer finds it.
  expect(await info()).toMatchObject({ groupList: [{ deleted: true }] })
  expect(await founder.caller.get(path)).toMatchObject({ code: refusal.notAllowed })
})
