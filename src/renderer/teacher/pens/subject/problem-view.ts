/** How the students' boards of the problem on show are arranged. */
import type { PenMember } from '@/shared/records/board'
import { sameId } from '@/shared/records/id'
import { useStore } from '@/store'
import { problemView } from '@/store/modules/device'
import { computed, watch } from 'vue'

export const isSameMember = (one?: PenMember | null, other?: PenMember | null) => sameId(one?.uid, other?.uid)

export function useProblemView() {
  const { state, dispatch } = useStore()
  const view = computed(() => state.device.problemConfig[state.device.problemId ?? ''] ?? problemView())
  const cellCount = computed(() => view.value.layout[0] * view.value.layout[1])
  const firstIndex = computed(() => Math.max(0, view.value.activeIndex))

  /** A stored record may be from before the student's pen connected. */
  const latest = (member: PenMember) =>
    state.device.allMembers.find(one => isSameMember(one, member)) ?? member
  const controlMember = computed(() => view.value.controlMember && latest(view.value.controlMember))

  /** The members in the grid, row by row. */
  const shownMembers = computed(() =>
    view.value.enableCompare
      ? view.value.comparedMembers.map(latest)
      : state.device.allMembers.slice(firstIndex.value, firstIndex.value + cellCount.value),
  )

  function setControlMember(member: PenMember | undefined): void {
    if (member) dispatch('device/setControlMember', member)
  }

  function browseFrom(index: number): void {
    dispatch('device/setActiveIndex', index)
    setControlMember(state.device.allMembers[index])
  }

  function setCompared(members: PenMember[]): void {
    dispatch('device/setComparedMembers', members)
    setControlMember(members[0])
  }

  /** Returns false if there is no free cell for the member. */
  function toggleCompared(member: PenMember): boolean {
    const compared = view.value.comparedMembers
    const others = compared.filter(one => !isSameMember(one, member))
    if (others.length < compared.length) setCompared(others)
    else if (compared.length < cellCount.value) setCompared([...compared, member])
    else return false
    return true
  }

  function setLayout(layout: [rows: number, columns: number]): void {
    dispatch('device/setLayout', layout)
    const compared = view.value.comparedMembers
    if (compared.length > cellCount.value) setCompared(compared.slice(0, cellCount.value))
    if (!shownMembers.value.some(one => isSameMember(one, controlMember.value))) controlFirst()
  }

  /** The tools act on the control member's board, so it must be one that can be seen. */
  const controlFirst = () => setControlMember(shownMembers.value[0])

  /** For the page: keeps the control member in the grid as the list or the mode changes. */
  function keepControlMember(): void {
    watch(() => view.value.enableCompare, controlFirst)
    // By ids: a pen that falls asleep must not turn the tools to another student's board.
    const memberIds = () => state.device.allMembers.map(({ uid }) => uid).join()
    watch(
      [memberIds, () => state.device.problemId],
      () => {
        if (!(state.device.fullScreen && controlMember.value && cellCount.value > 1)) controlFirst()
      },
      { immediate: true },
    )
  }

  const hasNext = computed(() => firstIndex.value + cellCount.value < state.device.allMembers.length)

  return {
    view,
    cellCount,
    controlMember,
    shownMembers,
    hasPrev: computed(() => firstIndex.value - cellCount.value >= 0),
    hasNext,
    prev: () => browseFrom(Math.max(0, firstIndex.value - cellCount.value)),
    next: () => void (hasNext.value && browseFrom(firstIndex.value + cellCount.value)),
    setControlMember,
    browseFrom,
    toggleCompared,
    setLayout,
    keepControlMember,
  }
}
