/*
 * Loads the agents whenever the classroom changes and preselects one of them. Each load first
 * empties the shared refs, then fills them from its answer, and the teacher may change the choice
 * afterwards. Await `agentsLoaded` before relying on the preselection; `keepChoice` needs the id
 * of a lesson that exists.
 */
import { fetchLectureAgents, type LectureAgent } from '@/renderer/features/chat/lecture-agents'
import { untilAnswered, whileWanted } from '@/renderer/common/until-answered'
import { startWithCompanion } from '@/renderer/features/companion/companion-choice'
import { sameId, type Id } from '@/shared/records/id'
import { getCurrentScope, ref, shallowRef, watch } from 'vue'

interface Place {
  classroomId: Id | undefined
  universityId: Id | undefined
}

/** The lecture companion's agents for the chosen classroom, and the teacher's choice. */
export function useLectureAgents(place: () => Place) {
  const lectureAgents = shallowRef<LectureAgent[]>([])
  const isCompanionOn = ref(false)
  const agentId = ref<number>()
  const form = getCurrentScope()
  /** An answer to an earlier load must not undo the teacher's choice. */
  let latest = {}

  async function load({ classroomId, universityId }: Place): Promise<void> {
    // A new object identifies this load. The next load replaces it, which makes the condition
    // below false for this one.
    const current = (latest = {})
    lectureAgents.value = []
    isCompanionOn.value = false
    agentId.value = undefined
    if (classroomId === undefined) return
    const { data: agents = [] } = await untilAnswered(
      () => fetchLectureAgents(classroomId, universityId),
      whileWanted(() => form?.active && latest === current),
    )
    // Agents with `toggle` set come first and the others keep their order, so the first one
    // decides both the preselection and the switch.
    const byDefault = (one: LectureAgent) => Number(one.toggle)
    lectureAgents.value = agents.toSorted((one, other) => byDefault(other) - byDefault(one))
    const [first] = lectureAgents.value
    agentId.value = first?.id
    isCompanionOn.value = Boolean(first?.toggle)
  }

  let loading = Promise.resolve()
  watch(
    place,
    (chosen, before) => {
      // The getter may return a new object for the same classroom; loading again then would
      // discard the teacher's choice.
      if (!sameId(chosen.classroomId, before?.classroomId)) loading = load(chosen)
    },
    { immediate: true },
  )

  function keepChoice(lessonId: Id): void {
    if (isCompanionOn.value && agentId.value) startWithCompanion(lessonId, agentId.value)
  }

  return { lectureAgents, isCompanionOn, agentId, keepChoice, agentsLoaded: () => loading }
}
