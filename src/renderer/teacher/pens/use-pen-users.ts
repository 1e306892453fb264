import { eventBus } from '@/renderer/common/event-bus'
import { useLessonSession } from '@/renderer/features/lesson/lesson-session'
import { PenStates } from '@/shared/constants'
import type { PenMember } from '@/shared/records/board'
import type { Id } from '@/shared/records/id'
import type { PenOwner } from '@/shared/records/pens'
import { useStore } from '@/store'
import { useIntervalFn, watchThrottled } from '@vueuse/core'
import { computed, onScopeDispose, reactive, ref, shallowReactive, shallowRef, watch } from 'vue'
import { fetchPenOwners } from './pen-owners'
import { readWriters, saveWriters } from './stroke-storage'

const pollInterval = 10_000

/** The owners of those pens that the other list lacks. */
const missingIn = (others: PenOwner[], owners: PenOwner[]) =>
  owners.filter(({ penSerial }) => !others.some(other => other.penSerial === penSerial))

/** Keeps the store's `penUserList`: the students with their pens, and whether these are connected. */
export function usePenUsers() {
  const { state, dispatch } = useStore()
  const { lessonId, whileInLesson } = useLessonSession()
  const presentOwners = shallowRef<PenOwner[]>([])
  /** By problem id: its papers belong to those who had the pens while it was answered. */
  const writers = shallowReactive(new Map<string, PenOwner[]>())
  /** The problem on the answers page. */
  const shownProblem = ref<Id>()
  // Somebody may have written with a pen that was only registered afterwards.
  const owners = computed(() => {
    const known = writers.get(String(shownProblem.value)) ?? []
    return [...known, ...missingIn(known, presentOwners.value)]
  })
  /** Whether each pen is connected, in the order of their first reports. */
  const pens = reactive(new Map<string, boolean>())

  /** Reads who had the pens before a restart. */
  async function recallWriters(problemId: string): Promise<PenOwner[]> {
    const stored = writers.has(problemId) ? [] : await readWriters(problemId).catch(() => [])
    if (!writers.has(problemId)) writers.set(problemId, stored)
    return writers.get(problemId)!
  }

  /** An empty pen that was replaced has no owner any more, but its writing does. */
  async function rememberWriters(id: Id): Promise<void> {
    const problemId = String(id)
    const present = presentOwners.value
    const all = [...missingIn(present, await recallWriters(problemId)), ...present]
    writers.set(problemId, all)
    await saveWriters(problemId, all).catch(error => console.error('The pens of a problem:', error))
  }

  async function fetchOwners(): Promise<void> {
    const reply = await whileInLesson(fetchPenOwners(lessonId.value))
    if (!reply.ok) return console.error('get_pen_user_info_list:', reply.message)
    presentOwners.value = reply.data
    const id = state.device.currProblem?.id
    if (id) await rememberWriters(id)
  }
  eventBus.handle('DIGITAL_PEN_PROBLEM', {
    'subject-problem-visible-change'({ visible, problemId }) {
      shownProblem.value = visible ? problemId : undefined
      if (!visible) return
      if (problemId) void recallWriters(String(problemId))
      void fetchOwners()
    },
  })
  // Pens change hands during a lesson, also while the class writes and the answers page puts names to them.
  useIntervalFn(() => void fetchOwners(), pollInterval, { immediateCallback: true })
  watch(
    () => state.device.currProblem?.id,
    (id, ended) => {
      if (ended) void rememberWriters(ended)
      if (id) void fetchOwners()
    },
  )

  // Pens that have been heard from come first and keep their place, so that no board moves when one drops out.
  const penUserList = computed(() => {
    const order = new Map([...pens.keys()].map((serial, index) => [serial, index]))
    const placeOf = ({ penSerials }: { penSerials: string[] }) =>
      Math.min(...penSerials.map(pen => order.get(pen) ?? order.size))
    const students = new Map<string, PenMember & { penSerials: string[] }>()
    for (const { penSerial, ...owner } of owners.value) {
      const penSerials = [...(students.get(String(owner.uid))?.penSerials ?? []), penSerial]
      const state = penSerials.some(pen => pens.get(pen)) ? PenStates.CONNECT : PenStates.DISCONNECT
      students.set(String(owner.uid), { ...owner, penSerial, penSerials, state })
    }
    return [...students.values()].toSorted((one, other) => placeOf(one) - placeOf(other))
  })
  watchThrottled(penUserList, list => dispatch('device/setPenUserList', list), { throttle: 100 })
  onScopeDispose(() => dispatch('device/setPenUserList', []))

  return {
    setConnected: (penSerial: string, isConnected: boolean) => void pens.set(penSerial, isConnected),
  }
}
