/*
 * Asks the service which agents may be used in a classroom and reduces its entries to the records
 * that the chat components expect. A failed call is logged and its reply handed on unchanged, so
 * the caller finds no data in it and can stay with the agents that it has.
 */
import { API } from '@/renderer/common/api'
import { callService, type CallResult } from '@/renderer/common/call-service'
import type { AIAgent } from '@/shared/records/ai'
import type { Id } from '@/shared/records/id'

export type LectureAgent = AIAgent & {
  /** The companion is on by default with this agent. */
  toggle: boolean
}

/** The agents that the teacher may use in the classroom's lessons. */
export async function fetchLectureAgents(
  classroomId: Id | undefined,
  universityId: Id | undefined,
): Promise<CallResult<LectureAgent[]>> {
  const reply = await callService('GET', API.get_lecture_assistant_permission, {
    classroom_id: classroomId,
    university_id: universityId ? Number(universityId) : undefined,
  })
  if (!reply.ok) {
    console.error('getLectureAssistantPermission:', reply.message)
    return reply
  }
  // The service's order is kept, because `initLectureAssistant` selects the first entry when none
  // is the preferred one.
  const data = reply.data.results
    .filter(({ has_permission }) => has_permission)
    .map(({ agent_id, agent_name, university_id, category, level, switch: isOn }) => ({
      id: agent_id,
      name: agent_name,
      university_id,
      category,
      level,
      toggle: Boolean(isOn),
      desc: '',
      provider: '',
      appid_list: [],
    }))
  return { ok: true, data }
}
