import { changeLesson } from '@/renderer/features/lesson/change-lesson'
import { reportTeacherClick } from '@/renderer/features/lesson/report-click'
import { slideImageUploader } from '@/renderer/features/slides/slide-image-uploader'
import { useI18n } from '@/renderer/ui/i18n'
import { useToast } from '@/renderer/ui/use-toast'
import type { BaseInfo, ToDocumentPage } from '@/shared/cloud-document'
import { LessonAllStatus } from '@/shared/constants'
import type { Presentation } from '@/shared/records/presentation'
import { useStore } from '@/store'
import { computed, onScopeDispose, shallowRef, watch } from 'vue'
import { SlideSync, type SyncOptions } from './slide-sync'

/** The open cloud document: its slides, and which of them is the lesson's current one. */
export function useDocument(post: (message: ToDocumentPage) => void) {
  const { state, dispatch } = useStore()
  const { t } = useI18n()
  const toast = useToast()
  const sync = shallowRef<SlideSync>()
  const slides = computed(() => sync.value?.slides ?? [])
  /** The slide that the page shows. The list may be some edits behind, and not have it yet. */
  let pageIndex = 0

  const warn = (message: string) => toast({ message, type: 'warning', duration: 5000 })

  function handleBaseInfo(info: BaseInfo): void {
    if (info.total > 0) {
      sync.value?.stop()
      // The page tells no more of a document than its title.
      const earlier = Object.values({ ...state.lesson?.documents, ...state.presentationMap }).filter(
        ({ title, slides }) => title === info.title && slides.some(({ WPSSlideId }) => WPSSlideId),
      )
      dispatch('setPresentation', null)
      dispatch('setPresentationTag', [])
      dispatch('setSlide', null)
      const options: SyncOptions = {
        post,
        onDelayed: () => warn(t('teacher.pdfuploaddelayed')),
        onCreated(ok) {
          if (!ok) warn(t('teacher.pdfnotcreated'))
          post({ op: 'presentationready' })
          reportTeacherClick('金山文档开课')
        },
        onParsed(parsed) {
          const slide = slides.value[pageIndex]
          if (!state.slide || !slide || !parsed.includes(slide)) return
          // A copy: the slide itself was changed in place, which nobody would notice.
          dispatch('setSlide', { ...slide })
          sync.value?.hurry(slide)
        },
        onChanged: () => setCurrent(Math.max(Math.min(pageIndex, slides.value.length - 1), 0)),
        onResumed(slideIndex) {
          post({ op: 'navtoslide', data: { slideIndex }, msg: '定位到某一页' })
          switchSlide(slideIndex)
        },
      }
      sync.value = new SlideSync(info, options, earlier as Presentation[])
    }
    dispatch('setLessonStatus', LessonAllStatus.waiting)
    if (state.slideIndex > 0 || pageIndex > 0) switchSlide(0)
    if (info.title) void changeLesson({ title: info.title })
  }

  function switchSlide(index: number): void {
    pageIndex = index
    setCurrent(index)
  }

  function setCurrent(index: number): void {
    const slide = slides.value[index]
    dispatch('setSlideIndex', index)
    dispatch('setSlide', slide ?? null)
    if (slide) sync.value?.hurry(slide)
  }

  /** The page learns of a slide's build steps only when it shows that slide. */
  function setSteps(index: number, { clickCount = 0, step = -1 } = {}): void {
    const slide = slides.value[index]
    dispatch('setStep', clickCount > 0 ? step : -1)
    if (!slide || clickCount <= 0 || clickCount === slide.clickCount) return
    Object.assign(slide, { clickCount, step })
    const { presentation } = sync.value!
    if (presentation.id) dispatch('setPresentation', { ...presentation })
  }

  // It goes on when it is opened again after a restart.
  watch(
    () => state.presentation,
    presentation => {
      const { id, title, slides = [] } = presentation ?? {}
      if (!id || !slides.some(({ WPSSlideId }) => WPSSlideId)) return
      const known = slides.map(({ id, WPSSlideId, text }) => ({ id, WPSSlideId, text }))
      const document = { id, title, slides: known }
      if (JSON.stringify(document) !== JSON.stringify(state.lesson?.documents?.[id]))
        void changeLesson({ documents: { ...state.lesson?.documents, [id]: document } })
    },
  )

  void slideImageUploader.getToken()
  onScopeDispose(() => sync.value?.stop())

  return { sync, slides, handleBaseInfo, switchSlide, setSteps }
}
