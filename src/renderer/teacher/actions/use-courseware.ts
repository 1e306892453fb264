/*
 * Lets the teacher choose what to show and hands it to the matching viewer. A local file is
 * picked, checked for its kind and readability, and only then claims the projector through
 * wantToShow. The signal from that call goes along with all later steps, which stop once it is
 * aborted. A PDF ends up in the store, a presentation goes over the bridge to PowerPoint. The
 * library and the cloud files are opened by store flags, or by a lesson command if they are open
 * already.
 */
import { bridge } from '@/renderer/common/bridge'
import { useLessonSession } from '@/renderer/features/lesson/lesson-session'
import { reportTeacherClick } from '@/renderer/features/lesson/report-click'
import { useRenameLesson } from '@/renderer/features/lesson/use-rename-lesson'
import { lessonCommand } from '@/renderer/features/presenter/lesson-commands'
import { currentSource } from '@/renderer/features/slides/presentation-source'
import { useI18n } from '@/renderer/ui/i18n'
import { useDismissToast, useToast } from '@/renderer/ui/use-toast'
import type { ChosenFile } from '@/shared/channels/courseware'
import { coursewareKind, coursewareTitle } from '@/shared/courseware-file'
import { useStore } from '@/store'
import { refAutoReset } from '@vueuse/core'
import { ref } from 'vue'
import { endAllShows } from '../common/addin/messages'
import { showOnceOpen } from '../common/addin/try-fullscreen-timer'
import { dropWanted, leaveFullScreen, takeProjector, wantToShow } from '../common/projector'
import { useOpeningNote } from '../common/use-opening-note'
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
  const untilReady = useOpeningNote()
  const visibleOpenCourseware = ref(false)
  /** False while the file that was chosen last has time to open. */
  const visibleInput = refAutoReset(true, 5000)
  // Covers only the time the file dialog is open; visibleInput covers the opening that follows.
  let isChoosing = false

  /** The explanation is shown once, before the first file. */
  function handleVisibleOpenCourseware(flag: boolean): void {
    visibleOpenCourseware.value = flag
    // Set when the explanation opens, not when it closes, so the next handleOpenLocal goes
    // straight to the file dialog.
    if (flag) dispatch('setHasOpenedCourseware', true)
  }

  function handleOpenLocal(): void {
    // The first call explains, later ones open the dialog. Within five seconds of an accepted file
    // a call does nothing, unless that file has turned out to be faulty.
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

    // Starts the five seconds, after which the ref turns true again by itself.
    visibleInput.value = false
    dismissToast()
    const signal = wantToShow()
    // Presentations skip findFault, which can judge only PDF files.
    if (kind === 'presentation') return openPresentation(file, signal)
    // What is shown stays until the file is known to open.
    const fault = (currentSource() ?? state.freeExercise) && (await untilReady(findFault(file), signal))
    // While the file was being checked the teacher may have asked for something else, which this
    // one must not replace. If neither slides nor an exercise were showing, there was no check,
    // and the PDF opens directly.
    if (signal.aborted) return
    if (!fault) return openPDF(file, signal)
    // The faulty file gives up its claim, and the next choice is possible at once instead of after
    // the five seconds.
    dropWanted()
    visibleInput.value = true
    toast({ message: t(`teacher.${fault}`, { name: file.name }), type: 'warning', duration: 5000 })
  }

  async function findFault({ url }: ChosenFile) {
    // Imported on demand, so the PDF code is not loaded along with the actions bar.
    const { findPdfFault } = await import('@/renderer/features/slides/pdf-document')
    return findPdfFault(url!)
  }

  /** Its view renames the lesson once the document is open. */
  function openPDF({ name, url = '' }: ChosenFile, signal: AbortSignal): Promise<void> {
    uncoverSlides()
    // The time differs with each opening, so choosing the same file twice still gives a new value.
    return takeProjector('pdf', () => dispatch('setPdfURL', { url, name, time: Date.now() }), signal)
  }

  /** PowerPoint takes the projector with its show. Until then our own window must not cover it. */
  async function openPresentation({ name, path }: ChosenFile, signal: AbortSignal): Promise<void> {
    endAllShows()
    uncoverSlides()
    await leaveFullScreen()
    // Leaving full screen takes a while. If the signal was aborted meanwhile, PowerPoint must not
    // be told to open the file.
    if (signal.aborted) return
    bridge.send('teacher-open-ppt', { name, path })
    const opened = { name, path, openTime: Date.now(), from: 'exe' }
    dispatch('changeOpenPresentations', { currPath: path, closed: path, opened })
    showOnceOpen(path, signal)
    // Comes last, so that the show does not wait for the new name.
    await renameLesson(coursewareTitle(name))
  }

  function handleOpenCollections(): void {
    uncoverSlides()
    // An open library is left to its own command, if one is provided, and this click is not
    // reported. The cloud files below report every click.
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
