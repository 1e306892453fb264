/*
 * Asks the service which team the student has for one problem and what that team last submitted,
 * and keeps both replies in refs that the computed values read. The status comes first, because
 * the request for the members needs the team id found in it. A request that fails is logged and
 * leaves what was known before.
 */
import { API } from '@/renderer/common/api'
import { callService, type CallResult } from '@/renderer/common/call-service'
import type { TeamDetail, TeamStatus } from '@/shared/endpoints/short-answers'
import type { Id } from '@/shared/records/id'
import { computed, shallowRef } from 'vue'

/** The student's team for a problem that was sent to a grouping, and that team's last answer. */
export function useTeamAnswer(problemId: Id, groupId: Id) {
  const status = shallowRef<TeamStatus>()
  const team = shallowRef<TeamDetail>()

  async function getTeamResult(): Promise<CallResult<TeamStatus>> {
    const reply = await callService('GET', API.student.get_group_status, {
      problem_id: problemId,
      group_id: groupId,
    })
    if (!reply.ok) console.error('[getTeamResult] exception:%s', reply.message)
    return reply
  }

  async function getMembers(teamId: Id): Promise<void> {
    const reply = await callService('GET', API.student.get_team_detail, { team_id: teamId })
    if (reply.ok) team.value = reply.data
    else console.error('[getMembers] exception:%s', reply.message)
  }

  async function getTeamInfo(): Promise<void> {
    // Without new data the last status stays, and the members are then asked for again with its
    // team id.
    status.value = (await getTeamResult()).data ?? status.value
    const teamId = status.value?.teamInfo?.teamId
    if (teamId) await getMembers(teamId)
  }

  return {
    team,
    getTeamInfo,
    hasAnswered: computed(() => Boolean(status.value?.userAnswered)),
    forceTempTeam: computed(() => Boolean(status.value?.user_force_temp_team)),
    noTeam: computed(() => Boolean(status.value?.teamInfo && !status.value.teamInfo.teamId)),
    lastSubmitInfo: computed(() => {
      // The `{}` lets this run before any status has arrived, and the result is then undefined.
      const { result, lastAnswerUserId, lastAnswerUserName = '', submitTime } = status.value?.lastResult ?? {}
      if (!result || !lastAnswerUserId) return undefined
      // "Alexandra" becomes "Alexa...", while a name of five characters stays whole.
      const user = lastAnswerUserName.length > 5 ? `${lastAnswerUserName.slice(0, 5)}...` : lastAnswerUserName
      return { result, time: submitTime, user }
    }),
  }
}
