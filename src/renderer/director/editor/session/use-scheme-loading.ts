import { API } from '@/renderer/common/api'
import { callService } from '@/renderer/common/call-service'
import { provideRefusal, refusalOf } from '@/renderer/common/refusal'
import { formatTime } from '@/renderer/common/format-time'
import { useTimers } from '@/renderer/common/use-timers'
import { useI18n } from '@/renderer/ui/i18n'
import { useOwnConfirm } from '@/renderer/ui/use-lumo-confirm'
import { builtinSeminarTemplate } from '@/shared/builtin-seminar-template'
import { useStore } from '@/store'
import { onScopeDispose, ref } from 'vue'
import { savesSettled } from '../../common/pending-save'
import { cloneSlide } from '../../common/scheme'
import { programsMixin } from '../../common/programs-mixin'
import { useTemplate } from '../../common/use-template'
import { contentOf, unsavedScheme, type UnsavedScheme } from './unsaved-scheme'
import type { EditorSession } from './use-editor'

/** Loads the scheme into the store, and starts the undo history. */
export function useSchemeLoading(liveCasterId: number, { slides, saver, snapshot }: EditorSession) {
  const { dispatch } = useStore()
  const { t } = useI18n()
  const timers = useTimers()
  const confirm = useOwnConfirm()
  const visibleLoading = ref(true)
  const hasFailed = ref(false)
  const refusal = provideRefusal(hasFailed)
  const copy = unsavedScheme({ liveCasterId })
  const { copyProgram } = programsMixin()
  let isOpen = true
  onScopeDispose(() => (isOpen = false))

  /** Nothing of the scheme that was open before may show in this one, or be saved with it. */
  function clear(): void {
    dispatch('director/setProgram', null)
    dispatch('director/setMembers', [])
    dispatch('director/setActiveShapeId', '')
    dispatch('director/setPreviewUser', null)
    dispatch('director/setEditedUser', null)
    dispatch('director/setToolbarActive', 'classroom')
  }

  async function loadScheme(): Promise<void> {
    hasFailed.value = false
    visibleLoading.value = true
    await savesSettled()
    // A save that is still on its way may arrive only after the service has answered, and then deletes the copy.
    const finding = copy.find()
    const query = { liveCasterId }
    const reply = await callService('GET', API.director.get_program_detail, query, { timeout: 15_000 })
    visibleLoading.value = false
    if (!isOpen) return
    if (!reply.ok || !reply.data) {
      console.error('get program detail fail,', reply)
      hasFailed.value = true
      refusal.value = refusalOf(reply)
      return
    }
    const program = { ...reply.data, slides: reply.data.slides ?? [] }
    if (!program.slides.length) program.slides = builtinSeminarTemplate.slides.map(cloneSlide)

    saver.load(program)
    slides.load(program.slides)
    dispatch('director/setProgram', program)
    timers.after(1000, snapshot.initSnapshotDatabase)
    offerUnsaved(await finding)
  }

  /** The client may have quit or crashed before the service had the last edits. */
  function offerUnsaved(unsaved: UnsavedScheme | undefined): void {
    if (!isOpen) return
    const current = contentOf(slides.list())
    if (!unsaved || contentOf(unsaved.slides) === current) return saver.keepIn(copy)

    /** Somewhere else, or the answer to the last save was lost. */
    const hasChanged = unsaved.base !== undefined && unsaved.base !== current
    const restore = async () => {
      // What has been made since stays as a scheme of its own.
      if (hasChanged && !(await copyProgram(liveCasterId))) return offerUnsaved(unsaved)
      if (!isOpen) return
      saver.keepIn(copy)
      slides.setSlides(unsaved.slides)
      void saver.saveNow()
    }

    const time = formatTime(unsaved.savedAt, 'YYYY-MM-DD HH:mm')
    confirm({
      data: {
        title: t('common.prompt'),
        message: t(hasChanged ? 'director.RestoreUnsavedBeside' : 'director.RestoreUnsaved', { time }),
        confirmText: t('director.Restore'),
        cancelText: t('director.Discard'),
        showCancel: true,
      },
      confirm: () => void restore(),
      cancel() {
        void copy.remove()
        saver.keepIn(copy)
      },
    })
  }

  clear()
  useTemplate()
  void loadScheme()
  return { visibleLoading, hasFailed, loadScheme }
}
