/*
 * Keeps the window and an embedded document page in step, in both directions. Commands go out
 * through post. The page's messages come back through handleMessage, which sorts them by sender,
 * type and op and updates the status, the slide and full screen. Both directions share
 * isPageShowing, which decides whether the page must still be asked to start or end its show.
 * Calling the composable makes the lesson visible at once, and handleClosed undoes that when
 * nothing else is left to show.
 */
import { bridge } from '@/renderer/common/bridge'
import { foldedLayout } from '@/renderer/features/meeting/layouts/layout-choice'
import { useI18n } from '@/renderer/ui/i18n'
import { useToast } from '@/renderer/ui/use-toast'
import type { WpsPageMessage, PresentationMessage, SvgSlide, ToDocumentPage } from '@/shared/cloud-document'
import { LessonAllStatus, WPSStates, WPSStatesClass } from '@/shared/constants'
import { useStore } from '@/store'
import { computed, onScopeDispose, ref, watch } from 'vue'
import { takeProjector } from '../../common/projector'
import { useLessonScreen } from '../use-lesson-screen'
import { useDocument } from './use-document'

/** The state of the cloud presentation's view. The embedded page plays the show; this drives and follows it. */
export function useWpsView(post: (message: ToDocumentPage) => void) {
  const { state, dispatch } = useStore()
  const { t } = useI18n()
  const toast = useToast()
  const lessonScreen = useLessonScreen({ bigCodeInShow: true })
  const { sync, slides, handleBaseInfo, switchSlide, setSteps } = useDocument(post)

  const wpsStatus = ref<WPSStates>(WPSStates.READY)
  // Relies on the order of the enum's values: every state from FILEOPENED upwards counts as open.
  const isFileOpen = computed(() => wpsStatus.value >= WPSStates.FILEOPENED)
  const visibleFileSelector = ref(false)
  /** The black screen after the last slide. */
  const isEnd = ref(false)
  // True from the page's showpresentation message until either side ends the show. It is not
  // reactive, so code that needs it reads it at the moment of use.
  let isPageShowing = false

  // ── Driving the show

  function next(): void {
    post({ op: 'next', msg: '下一页' })
    // The page gets the command in any case; the rest only follows the end of the show. If the
    // last index is 4 and that slide has no clickCount, the first call on it raises the black
    // screen and the second leaves full screen.
    const last = slides.value.at(-1)
    if (!last || state.slideIndex !== last.index || last.clickCount) return
    if (isEnd.value) handleExitFullscreen()
    else isEnd.value = true
  }

  function prev(): void {
    post({ op: 'prev', msg: '上一页' })
    // Cleared here because the page's slidechange does not clear it when the index stays the same.
    isEnd.value = false
  }

  function navtoslide(slideIndex = 0): void {
    post({ op: 'navtoslide', data: { slideIndex }, msg: '定位到某一页' })
    isEnd.value = false
  }

  const tryShow = () => post({ op: 'tryshowpresentation', msg: '全屏放映' })

  async function handleFullscreen(): Promise<void> {
    visibleFileSelector.value = false
    // From the waiting room or the phone, the page has not been asked yet.
    if (!isPageShowing) tryShow()
    await lessonScreen.handleFullscreen()
    // Read after the await, so the lesson only counts as running if the window did reach full
    // screen.
    if (state.fullscreen) dispatch('setLessonStatus', LessonAllStatus.lessoning)
  }

  function endPageShow(): void {
    // Cleared before the window leaves full screen, so that the watcher below does not post a
    // second endshow.
    isPageShowing = false
    post({ op: 'endshow', msg: '退出放映' })
  }

  function handleExitFullscreen(): void {
    endPageShow()
    void lessonScreen.handleExitFullscreen()
  }

  watch(
    () => state.fullscreen,
    isFull => {
      isEnd.value = false
      // Covers full screen being left by another way than handleExitFullscreen, where the page
      // would otherwise play on.
      if (!isFull && isPageShowing) endPageShow()
    },
  )
  onScopeDispose(bridge.on('control-endshow-wps', handleExitFullscreen))

  // ── Closing

  /** Goes back to what was shown before the view opened. */
  function handleClosed(): void {
    if (sync.value) return lessonScreen.handleClosedLesson()
    dispatch('setVisibleWPS', false)
    // One of these is still there to be shown, so the lesson stays visible and the layout is left
    // alone.
    if (state.visibleCollection || state.pdfURL || state.freeExercise) return
    dispatch('setVisibleLesson', false)
    lessonScreen.setMeetingLayout(foldedLayout(state))
  }

  // ── Following the page

  function handleMessage(received: Record<string, unknown>): void {
    const { from, op, data } = received
    // These slides come from another sender, so they are handled before the check for wpsControl.
    // Without a sync they are dropped.
    if (from === 'kdocs' && op === 'slidesvg') sync.value?.handleSvg(data as SvgSlide[])
    if (from !== 'wpsControl') return
    if (op === 'closed') return handleClosed()
    if (op === 'illegaldoc') return toast({ message: t('teacher.wpsillegaldoc'), type: 'warning' })

    const message = received as WpsPageMessage
    if (message.type === 'wpsStatus') setStatus(message.op)
    else if (message.type === 'presentation') onPresentation(message)
    else if (message.type === 'fileSelector') {
      visibleFileSelector.value = Boolean(message.data?.visibleFileSelector)
      // Set directly, whether the selector opens or closes, so setStatus and its onFileOpened are
      // not involved.
      wpsStatus.value = WPSStates.SCREENING
    }
  }

  function setStatus(status: WPSStates): void {
    // A repeated status is dropped, so a second FILEOPENED in a row does not send a running lesson
    // back to the waiting room.
    if (status === wpsStatus.value || !(status in WPSStatesClass)) return
    wpsStatus.value = status
    if (status === WPSStates.FILEOPENED) onFileOpened()
  }

  /** The document replaces whatever was being taught, and starts in the waiting room. */
  function onFileOpened(): void {
    isPageShowing = visibleFileSelector.value = false
    dispatch('setLessonStatus', LessonAllStatus.waiting)
    void takeProjector('wps', () => {
      // The end of the previous show has undone it.
      if (state.lessonStatus === LessonAllStatus.exit) dispatch('setLessonStatus', LessonAllStatus.waiting)
    })
  }

  function onPresentation(message: PresentationMessage): void {
    switch (message.op) {
      case 'baseInfo':
        return handleBaseInfo(message.data)
      case 'showpresentation':
        return onShowStarted(message.data?.slideIndex)
      case 'slidechange': {
        // The page counts from 1 and the store from 0, so page 3 becomes index 2. The steps are
        // stored even if the slide is not switched below.
        const index = message.data.page - 1
        setSteps(index, message.data.property)
        if (index !== state.slideIndex) isEnd.value = false
        // The show's first steps can overtake the window's change to full screen.
        if (state.fullscreen || isPageShowing) switchSlide(index)
        return
      }
      case 'showfinished':
        return onShowFinished()
      case 'parsefirstslides':
      case 'parseslides':
      case 'updateslides':
      case 'uploadfirstslides':
      case 'uploadslides':
      case 'changeslides':
        return sync.value?.handle(message)
    }
  }

  function onShowStarted(slideNumber: number | undefined): void {
    // This number counts from 1 as well, so 0 means no slide, just like undefined.
    if (!slideNumber) return
    // Must come before followShow: handleFullscreen would otherwise ask a page that is already
    // playing to start.
    isPageShowing = true
    if (!state.fullscreen) void followShow()
    // The index can match while the slide is null, as it is after onShowFinished, so both are
    // checked.
    if (slideNumber - 1 !== state.slideIndex || !state.slide) switchSlide(slideNumber - 1)
  }

  async function followShow(): Promise<void> {
    await handleFullscreen()
    // The teacher has ended the show before the window was in full screen.
    if (!isPageShowing) handleExitFullscreen()
  }

  function onShowFinished(): void {
    isPageShowing = false
    if (!state.fullscreen) return
    // With the selector open only the window leaves full screen. The page gets no endshow and the
    // current slide is kept.
    if (visibleFileSelector.value) {
      void bridge.invoke('teacher-lesson-exitscreen')
      return dispatch('setFullscreen', false)
    }
    handleExitFullscreen()
    dispatch('setSlide', null)
  }

  dispatch('setVisibleLesson', true)

  return {
    ...{ wpsStatus, isFileOpen, visibleFileSelector, isEnd, slides, handleMessage },
    ...{
      next,
      prev,
      navtoslide,
      tryShow,
      handleFullscreen,
      handleExitFullscreen,
      handleClosed,
      handleClosedLesson: lessonScreen.handleClosedLesson,
    },
  }
}
