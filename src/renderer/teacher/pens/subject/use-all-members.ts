/*
 * Builds the class list that the store shows, from the pen users in the store and two lists
 * fetched once the lesson session is ready. The fetched lists arrive one after the other in
 * `listed`, and a watcher merges them with the pen users again whenever either side changes.
 */
import { API } from '@/renderer/common/api'
import { callService, type CallFailure } from '@/renderer/common/call-service'
import { getCheckinList } from '@/renderer/features/lesson/lesson-calls'
import { useLessonSession } from '@/renderer/features/lesson/lesson-session'
import { LessonType, PenStates } from '@/shared/constants'
import type { PenMember } from '@/shared/records/board'
import type { Id } from '@/shared/records/id'
import { useStore } from '@/store'
import { shallowRef, watch } from 'vue'

type Listed = Omit<PenMember, 'uid'> & { id: Id; uid?: Id }

/**
 * A member without a role counts as a student.
 */
const isStudent = ({ role }: Pick<PenMember, 'role'>) =>
  role == null || ['5', 'student'].includes(String(role))

/** Students with a pen first, then the rest of the class; each one once. */
export function mergeMembers(penUsers: PenMember[], listed: Listed[]): PenMember[] {
  // The id falls back from `uid` to `identityId` to `id`, so that a listed student can match their
  // pen user.
  const withoutPen = listed.map(member => ({
    ...member,
    uid: member.uid ?? member.identityId ?? member.id,
    penSerial: null,
    state: PenStates.DISCONNECT,
  }))
  // A map keeps insertion order and the first record of an id stays, so the pen users must come
  // first. Text keys make 2 and '2' the same student.
  const byId = new Map<string, PenMember>()
  for (const member of [...penUsers, ...withoutPen].filter(isStudent))
    if (!byId.has(String(member.uid))) byId.set(String(member.uid), member)
  return [...byId.values()]
}

/** Keeps the store's `allMembers`. */
export function useAllMembers(): void {
  const { state, dispatch } = useStore()
  const { onReady, untilAnswered } = useLessonSession()
  const listed = shallowRef<Listed[]>([])

  onReady(async ({ type }) => {
    // A rejection is turned into a value, so a failure reaches `untilAnswered` as a result instead
    // of an exception.
    const checkedIn = await untilAnswered(() =>
      getCheckinList(type === LessonType.INTERACTIVE).then(
        data => ({ ok: true as const, data }),
        (failure: CallFailure) => failure,
      ),
    )
    // Set before the second request, so those who checked in show without waiting for the absent.
    listed.value = checkedIn.data ?? []
    const absent = await untilAnswered(() => callService('GET', API.teacher.get_uncheckin_list))
    // A new array, because a `shallowRef` does not notice a push.
    listed.value = [...listed.value, ...(absent.data?.items ?? [])]
  })
  watch(
    [() => state.device.penUserList, listed],
    ([penUsers]) => dispatch('device/setAllMembers', mergeMembers(penUsers, listed.value)),
    { immediate: true },
  )
}
