import { API } from '@/renderer/common/api'
import { request } from '@/renderer/common/request'
import type { Chapter } from '@/shared/records/course'
import { sameId, type Id } from '@/shared/records/id'
import type { CascaderOption } from 'element-plus'
import { ref, watch } from 'vue'

const optionOf = ({ id, name, section_leaf_list }: Chapter): CascaderOption => ({
  value: id,
  label: name,
  children: section_leaf_list.map(section => ({ value: section.id, label: section.name })),
})

interface LessonConfig {
  qrCodeConfig?: { permission?: number; userState?: number }
}

/** The chosen classroom, and its course's university: 0 for none. */
interface Place {
  courseId: Id
  classroomId: Id
  universityId: number
}

const samePlace = (one?: Place, other?: Place) => sameId(one?.classroomId, other?.classroomId)

/** The classroom's lesson options: a chapter of the course, and dynamic QR check-in. */
export function useClassroomOptions(place: () => Place | undefined) {
  const chapterOptions = ref<CascaderOption[]>([])
  /** Nothing, a chapter, or a chapter and one of its sections. */
  const chapterSelected = ref<Id[]>([])
  const dynamicQrcodePermission = ref(0)
  const qrCodeState = ref(0)

  async function loadChapters(chosen: Place): Promise<void> {
    // A legacy endpoint: its fields are at the top level of the reply.
    const reply = (await request.get(API.index.get_chapter_options, { classroom_id: chosen.classroomId })) as
      { Success?: boolean; course_chapter_tree?: Chapter[] } | undefined
    if (!reply?.Success || !samePlace(chosen, place())) return
    chapterOptions.value = (reply.course_chapter_tree ?? []).map(optionOf)
  }

  async function loadCodeConfig({ universityId, classroomId, ...rest }: Place): Promise<void> {
    const reply = universityId
      ? await request.get<LessonConfig | null>(API.get_lesson_config, { universityId, classroomId })
      : { code: 0, data: {} }
    if (reply?.code !== 0 || !reply.data) return
    if (!samePlace({ universityId, classroomId, ...rest }, place())) return
    const { permission = 0, userState = 0 } = reply.data.qrCodeConfig ?? {}
    dynamicQrcodePermission.value = permission
    qrCodeState.value = userState
  }

  const logged = (error: unknown) =>
    console.error('[class-opening] options:', error instanceof Error ? error.message : error)

  watch(place, (chosen, before) => {
    if (!sameId(chosen?.courseId, before?.courseId)) {
      // The chosen chapter belongs to the previous course.
      chapterOptions.value = []
      chapterSelected.value = []
    }
    if (!chosen || samePlace(chosen, before)) return
    loadChapters(chosen).catch(logged)
    loadCodeConfig(chosen).catch(logged)
  })

  /** The service remembers the choice for later lessons. */
  function handleToggleQrcode(): void {
    qrCodeState.value = qrCodeState.value ? 0 : 1
    request.post(API.index.update_config, { qrCodeState: qrCodeState.value }).catch(logged)
  }

  return { chapterOptions, chapterSelected, dynamicQrcodePermission, qrCodeState, handleToggleQrcode }
}
