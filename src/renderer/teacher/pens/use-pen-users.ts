import { API } from '@/renderer/common/api'
import { callService } from '@/renderer/common/call-service'
import { eventBus } from '@/renderer/common/event-bus'
import { useLessonSession } from '@/renderer/features/lesson/lesson-session'
import { universityOfLesson } from '@/renderer/features/lesson/university-of-lesson'
import { PenStates } from '@/shared/constants'
import { sameId, type Id } from '@/shared/records/id'
import type { PenOwner } from '@/shared/records/pens'
import { useStore } from '@/store'
import { watchThrottled } from '@vueuse/core'
import { computed, onScopeDispose, reactive, ref, shallowReactive, shallowRef, watch } from 'vue'

/** Keeps the store's `penUserList`: who has which pen, and whether it is connected. */
export function usePenUsers() {
  const { state, dispatch } = useStore()
  const { lessonId, onReady, untilAnswered, whileInLesson } = useLessonSession()
  const presentOwners = shallowRef<PenOwner[]>([])
  /** By the id of a problem that is over: its papers belong to those who had the pens then. */
  const earlierOwners = shallowReactive(new Map<string, PenOwner[]>())
  /** The problem on the answers page. */
  const shownProblem = ref<Id>()
  const owners = computed(() => {
    const earlier = earlierOwners.get(String(shownProblem.value)) ?? []
    // Somebody may have written with a pen that was only registered afterwards.
    const isNew = ({ penSerial, uid }: PenOwner) =>
      !earlier.some(one => one.penSerial === penSerial || sameId(one.uid, uid))
    return [...earlier, ...presentOwners.value.filter(isNew)]
  })
  /** Whether each pen is connected, in the order of their first reports. */
  const pens = reactive(new Map<string, boolean>())

  async function fetchOwners(): Promise<void> {
    const universityId = await whileInLesson(universityOfLesson())
    const query = { uv_id: universityId ?? '', lesson_id: lessonId.value }
    const reply = await untilAnswered(() => callService('GET', API.device.get_pen_user_info_list, query))
    if (reply.ok) presentOwners.value = reply.data
    else console.error('get_pen_user_info_list:', reply.message)
  }
  onReady(fetchOwners)
  // Pens change hands during a lesson, and the answers page puts names to them.
  eventBus.handle('DIGITAL_PEN_PROBLEM', {
    'subject-problem-visible-change'({ visible, problemId }) {
      shownProblem.value = visible ? problemId : undefined
      if (visible) void fetchOwners()
    },
  })
  watch(
    () => state.device.currProblem?.id,
    (id, ended) => {
      if (ended) earlierOwners.set(String(ended), presentOwners.value)
      if (!id) return
      earlierOwners.delete(String(id))
      void fetchOwners()
    },
  )

  // Pens that have been heard from come first and keep their place, so that no board moves when one drops out.
  const penUserList = computed(() => {
    const order = new Map([...pens.keys()].map((serial, index) => [serial, index]))
    const placeOf = ({ penSerial }: PenOwner) => order.get(penSerial) ?? order.size
    return owners.value
      .toSorted((one, other) => placeOf(one) - placeOf(other))
      .map(owner => ({
        ...owner,
        state: pens.get(owner.penSerial) ? PenStates.CONNECT : PenStates.DISCONNECT,
      }))
  })
  watchThrottled(penUserList, list => dispatch('device/setPenUserList', list), { throttle: 100 })
  onScopeDispose(() => dispatch('device/setPenUserList', []))

  return {
    setConnected: (penSerial: string, isConnected: boolean) => void pens.set(penSerial, isConnected),
  }
}
