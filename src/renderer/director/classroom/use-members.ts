import { API } from '@/renderer/common/api'
import { callService } from '@/renderer/common/call-service'
import { useFailureToast } from '@/renderer/ui/use-failure-toast'
import { Roles } from '@/shared/constants'
import { MemberFlag } from '@/shared/director-constants'
import type { DirectorMember } from '@/shared/records/director'
import { useStore } from '@/store'
import { ref, shallowRef, watch } from 'vue'

/** The people of the linked classroom who can be placed in a frame. Loads them whenever a classroom is linked. */
export function useMembers() {
  const { state, dispatch } = useStore()
  const showFailure = useFailureToast()
  const myself = shallowRef<DirectorMember>()
  const teacher = shallowRef<DirectorMember>()
  const guests = shallowRef<DirectorMember[]>([])
  /** Nobody shows, because the list was never read. */
  const hasFailed = ref(false)
  const isLoading = ref(false)

  async function getMembers(): Promise<void> {
    const { program } = state.director
    hasFailed.value = false
    if (!program?.classroomId) return
    const { liveCasterId, classroomId } = program
    isLoading.value = true
    const reply = await callService('GET', API.director.get_classroom_members, { liveCasterId, classroomId })
    // The editor unbinds the frames of everybody who is missing from the list, so it must be this scheme's.
    const open = state.director.program
    if (open?.liveCasterId !== liveCasterId || open.classroomId !== classroomId) return

    isLoading.value = false
    if (!reply.ok) {
      hasFailed.value = !myself.value && !teacher.value && guests.value.length === 0
      return hasFailed.value ? undefined : showFailure(reply)
    }
    const members = reply.data ?? []
    const others = members.filter(({ role }) => role !== Roles.TEACHER)
    teacher.value = members.findLast(({ role }) => role === Roles.TEACHER)
    myself.value = others.findLast(({ flag }) => flag === MemberFlag.SELF)
    if (members.length === 0) return
    guests.value = others.filter(({ flag }) => flag === MemberFlag.GUEST)
    // The user's `role` is an occupation, where the number of a collaborator means a student.
    const { user } = state
    if (myself.value && user) dispatch('setUser', { ...user, ...myself.value, role: user.role })
    dispatch('director/setMembers', members)
  }

  watch(
    () => state.director.program?.classroomId,
    () => {
      myself.value = teacher.value = undefined
      guests.value = []
      void getMembers()
    },
    { immediate: true },
  )

  return { myself, teacher, guests, isLoading, hasFailed, getMembers }
}
