import { API } from '@/renderer/common/api'
import { callService } from '@/renderer/common/call-service'
import { useI18n } from '@/renderer/ui/i18n'
import { useToast } from '@/renderer/ui/use-toast'
import { RollcallRange } from '@/shared/constants'
import { sameId } from '@/shared/records/id'
import type { RollcallStudent } from '@/shared/records/member'
import { useStore } from '@/store'
import { whenever } from '@vueuse/core'
import { computed, getCurrentScope, ref, shallowRef } from 'vue'
import { useRollcallSettings } from './rollcall-settings'
import { rosterOf } from './students'

interface Options {
  /** The roll call opened with the whole class, and now has it. */
  onFirstLoad: () => void
  /** The roll call opened with the whole class, and cannot get it. */
  onUnavailable: () => void
}

/** The whole class, loaded once per opening when the range asks for it. */
export function useRoster({ onFirstLoad, onUnavailable }: Options) {
  const { state } = useStore()
  const { t } = useI18n()
  const toast = useToast()
  const { chooseRange } = useRollcallSettings()
  const scope = getCurrentScope()!
  const isWholeClass = computed(() => state.rollcallRange === RollcallRange.ALLSTUDENTS)
  const allStudents = shallowRef<RollcallStudent[]>([])
  /** The current list can be shown. */
  const loaded = ref(!isWholeClass.value)
  const loading = ref(false)
  let hasRoster = false

  async function load(): Promise<void> {
    if (loading.value || allStudents.value.length > 0) return
    loading.value = true
    const reply = await callService('GET', API.teacher.get_all_students, undefined, { timeout: 10_000 })
    if (!scope.active) return
    loading.value = false
    if (!reply.ok) {
      if (reply.reason !== 'signed-out') toast({ type: 'warning', message: t('teacher.requesttimedout') })
      return loaded.value ? chooseRange(RollcallRange.SIGNIN) : onUnavailable()
    }
    allStudents.value = rosterOf(reply.data?.list ?? [])
    hasRoster = true
    if (loaded.value) return
    loaded.value = true
    onFirstLoad()
  }

  /** Before the load this adds nobody: a list of latecomers would pass for the whole class. */
  function addStudent(student: RollcallStudent): void {
    if (!hasRoster || allStudents.value.some(({ uid }) => sameId(uid, student.uid))) return
    allStudents.value = [...allStudents.value, student]
  }

  whenever(isWholeClass, load, { immediate: true })

  return { allStudents, isWholeClass, loaded, loading, addStudent }
}
