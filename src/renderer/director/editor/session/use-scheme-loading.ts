import { API } from '@/renderer/common/api'
import { callService } from '@/renderer/common/call-service'
import { useTimers } from '@/renderer/common/use-timers'
import { builtinSeminarTemplate } from '@/shared/builtin-seminar-template'
import { useStore } from '@/store'
import { onScopeDispose, ref } from 'vue'
import { savesSettled } from '../../common/pending-save'
import { cloneSlide } from '../../common/scheme'
import type { EditorSession } from './use-editor'

/** Loads the scheme and its template into the store, and starts the undo history. */
export function useSchemeLoading(liveCasterId: number, { slides, saver, snapshot }: EditorSession) {
  const { dispatch } = useStore()
  const timers = useTimers()
  const visibleLoading = ref(true)
  let isOpen = true
  onScopeDispose(() => (isOpen = false))

  /** Nothing of the scheme that was open before may show in this one, or be saved with it. */
  function clear(): void {
    dispatch('director/setProgram', null)
    dispatch('director/setTemplate', null)
    dispatch('director/setMembers', [])
    dispatch('director/setActiveShapeId', '')
    dispatch('director/setPreviewUser', null)
    dispatch('director/setEditedUser', null)
    dispatch('director/setToolbarActive', 'classroom')
  }

  async function loadTemplate(templateId: number): Promise<void> {
    const { data } = await callService('GET', API.director.preview_template, { templateId })
    if (!data || !isOpen) return
    dispatch('director/setTemplate', data)
    const ratio = data.height / data.width
    if (ratio > 0 && Number.isFinite(ratio)) dispatch('director/setViewportRatio', ratio)
  }

  async function loadScheme(): Promise<void> {
    await savesSettled()
    const reply = await callService('GET', API.director.get_program_detail, { liveCasterId })
    if (!isOpen) return
    if (!reply.ok || !reply.data) return console.error('get program detail fail,', reply)
    const program = { ...reply.data, slides: reply.data.slides ?? [] }
    if (program.templateId) void loadTemplate(program.templateId)
    if (!program.slides.length) program.slides = builtinSeminarTemplate.slides.map(cloneSlide)

    saver.load(program)
    slides.load(program.slides)
    dispatch('director/setProgram', program)
    visibleLoading.value = false
    timers.after(1000, snapshot.initSnapshotDatabase)
  }

  clear()
  void loadScheme()
  timers.after(3000, () => (visibleLoading.value = false))
  return { visibleLoading }
}
