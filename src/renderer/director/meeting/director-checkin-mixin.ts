/*
 * Checks the window in to its lesson and reads the members of the programme's classroom. The
 * check-in leaves its token and identity in two refs, which the socket and the meeting read later.
 * Both are therefore empty until a check-in has succeeded.
 */
import { API } from '@/renderer/common/api'
import { callService } from '@/renderer/common/call-service'
import { session } from '@/renderer/common/session'
import { untilAnswered } from '@/renderer/common/until-answered'
import * as lessonCalls from '@/renderer/features/lesson/lesson-calls'
import { isOldLesson } from '@/shared/endpoints/lessons'
import type { Id } from '@/shared/records/id'
import { useStore } from '@/store'
import { ref, type Ref } from 'vue'

const directorSource = 42

export function directorCheckinMixin(lessonId: Readonly<Ref<Id>>) {
  const { state, dispatch } = useStore()
  const lessonToken = ref('')
  const identityId = ref<Id>()

  /**
   * Resolves with the bearer token, or with undefined if the service refuses. Waits until the service can be reached:
   * without it the lesson window has no cameras, and records nothing.
   */
  async function checkin(): Promise<string | undefined> {
    const reply = await untilAnswered(() => lessonCalls.checkin(lessonId.value, directorSource))
    if (!reply.ok) {
      if (reply.reason === 'refused') return undefined
      // Any other failure rejects, which lets the caller try the entry again.
      throw reply
    }
    // An old lesson is treated like a refusal: token and identity stay unset.
    if (isOldLesson(reply.data)) return undefined
    lessonToken.value = reply.data.lessonToken
    identityId.value = reply.data.identityId
    if (reply.data.role) dispatch('setRole', reply.data.role)
    // The bearer token comes from the session; the lesson token in the reply is a different one.
    return session.Authorization
  }

  async function getClassRoomMembers(): Promise<void> {
    if (!state.director.program) return
    const { liveCasterId, classroomId } = state.director.program
    const { data } = await callService('GET', API.director.get_classroom_members, {
      liveCasterId,
      classroomId,
    })
    // A failed request or an empty list leaves the stored members as they are.
    if (data?.length) dispatch('director/setMembers', data)
  }

  const { getLesson, getClassroom } = lessonCalls
  return { lessonToken, identityId, checkin, getLesson, getClassroom, getClassRoomMembers }
}
