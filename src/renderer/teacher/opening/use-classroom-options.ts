import { API } from '@/renderer/common/api'
import { callService, unwrap } from '@/renderer/common/call-service'
import { untilAnswered, whileWanted } from '@/renderer/common/until-answered'
import type { Chapter } from '@/shared/records/course'
import { sameId, type Id } from '@/shared/records/id'
import type { CascaderOption } from 'element-plus'
import { getCurrentScope, ref, watch } from 'vue'
import { useSaveConfig } from '../common/save-config'

const optionOf = ({ id, name, section_leaf_list }: Chapter): CascaderOption => ({
  value: id,
  label: name,
  children: section_leaf_list.map(section => ({ value: section.id, label: section.name })),
})

/** The chosen classroom, and its course's university: 0 for none. */
interface Place {
  courseId: Id
  classroomId: Id
  universityId: number
}

const samePlace = (one?: Place, other?: Place) => sameId(one?.classroomId, other?.classroomId)

/** The classroom's lesson options: a chapter of the course, and dynamic QR check-in. */
export function useClassroomOptions(place: () => Place | undefined) {
  const saveConfig = useSaveConfig()
  const chapterOptions = ref<CascaderOption[]>([])
  /** Nothing, a chapter, or a chapter and one of its sections. */
  const chapterSelected = ref<Id[]>([])
  const dynamicQrcodePermission = ref(0)
  const qrCodeState = ref<0 | 1>(0)
  const form = getCurrentScope()

  /** Without an answer the form would lack a row, and nobody would know. */
  const whileChosen = (chosen: Place) =>
    whileWanted(() => Boolean(form?.active) && samePlace(chosen, place()))

  async function loadChapters(chosen: Place): Promise<void> {
    const query = { classroom_id: chosen.classroomId }
    const call = () => callService('GET', API.index.get_chapter_options, query)
    const { course_chapter_tree } = unwrap(await untilAnswered(call, whileChosen(chosen)))
    if (samePlace(chosen, place())) chapterOptions.value = (course_chapter_tree ?? []).map(optionOf)
  }

  async function loadCodeConfig(chosen: Place): Promise<void> {
    const { universityId, classroomId } = chosen
    const call = () => callService('GET', API.get_lesson_config, { universityId, classroomId })
    const config = universityId ? unwrap(await untilAnswered(call, whileChosen(chosen))) : {}
    if (!config || !samePlace(chosen, place())) return
    const { permission = 0, userState = 0 } = config.qrCodeConfig ?? {}
    dynamicQrcodePermission.value = permission
    qrCodeState.value = userState ? 1 : 0
  }

  const logged = (error: unknown) =>
    console.error('[class-opening] options:', error instanceof Error ? error.message : error)

  let loading: Promise<unknown> = Promise.resolve()
  watch(place, (chosen, before) => {
    if (!sameId(chosen?.courseId, before?.courseId)) {
      // The chosen chapter belongs to the previous course.
      chapterOptions.value = []
      chapterSelected.value = []
    }
    if (!chosen || samePlace(chosen, before)) return
    loading = Promise.all([loadChapters(chosen).catch(logged), loadCodeConfig(chosen).catch(logged)])
  })

  /** The service remembers the choice for later lessons. */
  function handleToggleQrcode(): void {
    qrCodeState.value = qrCodeState.value ? 0 : 1
    void saveConfig({ qrCodeState: qrCodeState.value })
  }

  return {
    chapterOptions,
    chapterSelected,
    dynamicQrcodePermission,
    qrCodeState,
    handleToggleQrcode,
    optionsLoaded: () => loading,
  }
}
