import { bridge } from '@/renderer/common/bridge'
import { dispatchShared } from '@/renderer/common/dispatch-shared'
import { useTimers } from '@/renderer/common/use-timers'
import { useLessonSession } from '@/renderer/features/lesson/lesson-session'
import { reportTeacherClick } from '@/renderer/features/lesson/report-click'
import { useRenameLesson } from '@/renderer/features/lesson/use-rename-lesson'
import { lessonCommand } from '@/renderer/features/presenter/lesson-commands'
import { closeOwnViews, currentSource, wantToShow } from '@/renderer/features/slides/presentation-source'
import { useI18n } from '@/renderer/ui/i18n'
import { useDismissToast, useToast } from '@/renderer/ui/use-toast'
import type { ChosenFile } from '@/shared/channels/courseware'
import { coursewareKind, coursewareTitle } from '@/shared/courseware-file'
import { useStore } from '@/store'
import { refAutoReset } from '@vueuse/core'
import { onScopeDispose, ref } from 'vue'
import { endAllShows, leaveShows } from '../common/addin/messages'
import { cancelTryFullscreen, showOnceOpen } from '../common/addin/try-fullscreen-timer'
import { useMainPage } from './use-main-page'

/** Opens a local file, the courseware library or a cloud presentation. */
export function useCourseware() {
  const { state, dispatch } = useStore()
  const { whileInLesson } = useLessonSession()
  const renameLesson = useRenameLesson()
  const { uncoverSlides } = useMainPage()
  const { t } = useI18n()
  const toast = useToast()
  const dismissToast = useDismissToast()
  const { after } = useTimers()
  const visibleOpenCourseware = ref(false)
  /** False while the file that was chosen last has time to open. */
  const visibleInput = refAutoReset(true, 5000)
  let isChoosing = false

  /** The explanation is shown once, before the first file. */
  function handleVisibleOpenCourseware(flag: boolean): void {
    visibleOpenCourseware.value = flag
    if (flag) dispatch('setHasOpenedCourseware', true)
  }

  function handleOpenLocal(): void {
    if (!state.hasOpenedCourseware) handleVisibleOpenCourseware(true)
    else if (visibleInput.value) void handleChooseChange()
  }

  async function handleChooseChange(): Promise<void> {
    if (isChoosing) return
    isChoosing = true
    const file = await whileInLesson(bridge.invoke('choose-courseware', { title: t('teacher.localcards') }))
    isChoosing = false
    if (!file) return
    visibleOpenCourseware.value = false

    // A refused file leaves the running show alone.
    const kind = coursewareKind(file.name)
    if (!kind) return toast({ message: t('teacher.supportonly'), type: 'warning' })
    if (!file.isReadable)
      return toast({ message: t('teacher.fileunreadable'), type: 'warning', duration: 3000 })

    visibleInput.value = false
    const signal = wantToShow()
    dismissToast()
    if (kind === 'pdf' && (currentSource() ?? state.freeExercise)) {
      const fault = await findFault(file, signal)
      // On a slow drive that takes a while, in which the teacher may have shown something else.
      if (signal.aborted) return
      if (fault) {
        visibleInput.value = true
        return toast({ message: t(`teacher.${fault}`, { name: file.name }), type: 'warning', duration: 5000 })
      }
    }
    await whileInLesson(endCurrentShow(kind === 'pdf' ? leaveShows : endAllShows))
    // Its view renames the lesson once the document is open.
    if (kind === 'pdf') return openPDF(file)
    openPresentation(file)
    await renameLesson(coursewareTitle(file.name))
  }

  /** The running show stays until the file is known to open. On a slow drive, a note says that it is being read. */
  async function findFault({ url }: ChosenFile, signal: AbortSignal) {
    const cancelNote = after(1000, () => toast({ message: t('common.loadingwait'), duration: 0 }))
    function dismissNote(): void {
      cancelNote()
      dismissToast()
    }
    signal.addEventListener('abort', dismissNote)
    const { findPdfFault } = await import('@/renderer/features/slides/pdf-document')
    const fault = await whileInLesson(findPdfFault(url!))
    signal.removeEventListener('abort', dismissNote)
    if (!signal.aborted) dismissNote()
    return fault
  }

  async function endCurrentShow(endShows: () => void): Promise<void> {
    cancelTryFullscreen()
    endShows()
    uncoverSlides()
    if (!state.fullscreen || !state.visibleLesson) return
    await bridge.invoke('teacher-lesson-exitscreen')
    await dispatchShared('setFullscreen', false)
  }

  function openPDF({ name, url = '' }: ChosenFile): void {
    closeOwnViews({ except: 'pdf' })
    dispatch('setPdfURL', { url, name, time: Date.now() })
    dispatch('setVisibleLesson', true)
  }

  function openPresentation({ name, path }: ChosenFile): void {
    bridge.send('teacher-open-ppt', { name, path })
    const opened = { name, path, openTime: Date.now(), from: 'exe' }
    dispatch('changeOpenPresentations', { currPath: path, closed: path, opened })
    showOnceOpen(path)
  }

  function handleOpenCollections(): void {
    uncoverSlides()
    if (state.visibleCollection) return lessonCommand('handleVisibleCollections')?.()
    dispatch('setVisibleCollection', true)
    dispatch('setVisibleLesson', true)
    reportTeacherClick('课件库')
  }

  function handleOpenWPS(): void {
    uncoverSlides()
    if (state.visibleWPS) lessonCommand('handleVisibleFileSelector')?.()
    else dispatch('setVisibleWPS', true)
    reportTeacherClick('金山文档')
  }

  onScopeDispose(cancelTryFullscreen)

  return {
    visibleOpenCourseware,
    visibleInput,
    handleVisibleOpenCourseware,
    handleOpenLocal,
    handleChooseChange,
    handleOpenCollections,
    handleOpenWPS,
  }
}
