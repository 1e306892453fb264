import { API } from '@/renderer/common/api'
import { callService } from '@/renderer/common/call-service'
import { useI18n } from '@/renderer/ui/i18n'
import { useToast } from '@/renderer/ui/use-toast'
import type { ClassroomGroup } from '@/shared/endpoints/problems'
import { sameId } from '@/shared/records/id'
import type { SubjectiveAnswerType } from '@/shared/records/problem'
import { useStore } from '@/store'
import { ref, shallowRef } from 'vue'

/** Larger classes answer individually. */
export const maxGroupedStudents = 3000

export const answerTypeOf = ({ id, name, team_count }: ClassroomGroup): SubjectiveAnswerType => ({
  groupid: id,
  groupname: name,
  count: team_count,
})

/**
 * Loads the classroom's groupings for a short answer, and brings the remembered choice up to date.
 * `withIndividuals` puts an entry for individual answers first.
 */
export function useGroupList(isShortAnswer: boolean, { withIndividuals = false } = {}) {
  const { state, dispatch } = useStore()
  const { t } = useI18n()
  const toast = useToast()
  const studentCount = state.classroom.studentCount ?? 0
  const individuals: ClassroomGroup = { id: 0, name: t('teacher.individuals'), active: false, team_count: 0 }

  const groupList = shallowRef<ClassroomGroup[]>([])
  /** The grouping to offer first. */
  const tempSubjectiveAnswerType = ref<SubjectiveAnswerType>()
  const isLoaded = ref(!isShortAnswer || studentCount > maxGroupedStudents)

  async function getGroupList(): Promise<void> {
    const classroom_id = state.lesson?.classroomId ?? ''
    // The dialog opens after it, and until then covers the slides.
    const { data } = await callService(
      'GET',
      API.teacher.get_classroom_group_list,
      { classroom_id },
      { timeout: 5000 },
    )
    if (data?.length) {
      groupList.value = withIndividuals ? [individuals, ...data] : data
      const { groupid } = state.subjectiveAnswerType
      const remembered = groupid ? data.find(({ id }) => sameId(id, groupid)) : undefined
      const offered = remembered ?? groupList.value.find(({ active }) => !active)
      tempSubjectiveAnswerType.value = offered && answerTypeOf(offered)
      if (groupid) dispatch('setSubjectiveAnswerType', answerTypeOf(offered ?? individuals))
    }
    isLoaded.value = true
  }

  /** Warns if the grouping is still forming. */
  function canChoose({ active }: ClassroomGroup): boolean {
    if (active) toast({ message: t('teacher.groupunfinished'), duration: 2000 })
    return !active
  }

  if (!isLoaded.value) void getGroupList()
  return { groupList, tempSubjectiveAnswerType, isLoaded, studentCount, canChoose }
}
