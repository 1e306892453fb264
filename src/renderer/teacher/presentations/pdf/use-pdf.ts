import { bridge } from '@/renderer/common/bridge'
import { sleep } from '@/renderer/common/common-utils'
import { useLessonSession } from '@/renderer/features/lesson/lesson-session'
import { useRenameLesson } from '@/renderer/features/lesson/use-rename-lesson'
import { copyOfPresentation } from '@/renderer/features/slides/presentation-calls'
import { useI18n } from '@/renderer/ui/i18n'
import { LessonAllStatus } from '@/shared/constants'
import { coursewareTitle } from '@/shared/courseware-file'
import { useStore } from '@/store'
import { computed, onScopeDispose, ref, shallowRef, watch } from 'vue'
import { PageImages } from './page-images'
import { openPdf, type PdfError } from '@/renderer/features/slides/pdf-document'
import { PdfUpload } from './pdf-upload'

/** From a slow network drive, a large file takes minutes. */
const longestCopyWait = 10_000

export interface PdfFile {
  url: string
  name: string
  /** The document is the store's presentation already. */
  resume?: boolean
}

interface Reports {
  /** The document cannot be opened. */
  onUnusable: (message: string) => void
  onWarning: (message: string) => void
}

/** Opens a PDF for as long as the calling component is mounted, and makes it the lesson's presentation. */
export function usePdf({ url, name, resume }: PdfFile, { onUnusable, onWarning }: Reports) {
  const { state, dispatch } = useStore()
  const { t } = useI18n()
  const { showLoading, visibleLoading } = useLessonSession()
  const renameLesson = useRenameLesson()
  const lifetime = new AbortController()
  const { signal } = lifetime
  const total = ref(0)
  const images = shallowRef<PageImages>()
  const existing = resume ? copyOfPresentation() : undefined
  let upload: PdfUpload | undefined

  async function open(): Promise<void> {
    const pdf = await openPdf(url, signal)
    if (signal.aborted) return
    total.value = pdf.total
    images.value = new PageImages(pdf, signal)
    void images.value.get(0)
    visibleLoading.value = false
    if (!resume) void renameLesson(coursewareTitle(name))
    upload = new PdfUpload({ title: name, pdf, images: images.value, existing, signal, onCreated, onDelayed })
    void upload.run()
  }

  function onDelayed(): void {
    onWarning(t('teacher.pdfuploaddelayed'))
    // The document is here, and the class gets it when the network is back.
    void allowStart()
  }

  function onCreated(ok: boolean): void {
    if (!ok) onWarning(t('teacher.pdfnotcreated'))
    // The show was started early, and may be past the first pages by now.
    else if (state.fullscreen) void upload?.recheck(state.slideIndex)
    else void allowStart()
  }

  /** From then on the lesson mostly doesn't need the teacher's file any longer. */
  async function allowStart(): Promise<void> {
    const isGone = (await Promise.race([isCopied, sleep(longestCopyWait)])) === false
    if (!isGone && !signal.aborted && state.lessonStatus === LessonAllStatus.waiting)
      dispatch('setLessonStatus', LessonAllStatus.canStartLesson)
  }

  if (existing) {
    showLoading(10_000)
  } else {
    // This status shows that the material is being prepared. The loading overlay would cover the QR code.
    dispatch('setLessonStatus', LessonAllStatus.waiting)
    dispatch('setPresentation', null)
    dispatch('setPresentationTag', [])
    dispatch('setSlideIndex', 0)
  }
  const isCopied = bridge.invoke('copy-courseware', url)
  void isCopied.then(isCopied => {
    if (isCopied || signal.aborted) return
    // A show goes on with the pages that are drawn.
    const report = state.lessonStatus <= LessonAllStatus.canStartLesson ? onUnusable : onWarning
    report(t('teacher.pdfgone', { name }))
  })
  open().catch((error: PdfError) => {
    if (!signal.aborted) onUnusable(t(`teacher.${error.reason}`, { name }))
  })

  watch([() => state.slideIndex, () => state.fullscreen], ([index, isFull]) => {
    void images.value?.get(index)
    if (isFull) void upload?.recheck(index)
  })

  onScopeDispose(() => {
    lifetime.abort()
    visibleLoading.value = false
  })

  return { total, pictures: computed(() => images.value?.urls ?? []) }
}
