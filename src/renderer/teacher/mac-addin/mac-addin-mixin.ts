import { bridge } from '@/renderer/common/bridge'
import { dispatchShared } from '@/renderer/common/dispatch-shared'
import { useTimers } from '@/renderer/common/use-timers'
import { changeLesson } from '@/renderer/features/lesson/change-lesson'
import { useLessonSession } from '@/renderer/features/lesson/lesson-session'
import { useShowAnnouncer, type Show } from '@/renderer/features/slides/show-announcer'
import type { FromMacAddin } from '@/shared/addin-messages'
import { AddinActionName, AddinStatusMap, LessonAllStatus } from '@/shared/constants'
import { sameId, type Id } from '@/shared/records/id'
import type { Slide } from '@/shared/records/presentation'
import { useStore } from '@/store'
import { onBeforeUnmount, watch } from 'vue'
import { hasLeftShows } from '../common/addin/messages'
import { reportAddinOPEvent } from '../common/addin/reports'
import { useMacAddinMessages } from '../common/addin/use-addin-messages'
import { useOnAir } from '../common/on-air'
import { takeProjector } from '../common/projector'
import { useMacPresentation } from './use-mac-presentation'

const blackPageInterval = 2000

/** Follows PowerPoint's slide show on macOS and passes it on to the class. */
export function macAddinMixin() {
  const onAir = useOnAir()
  const { lessonId, onLeave } = useLessonSession()
  const { state, dispatch } = useStore()
  const { after } = useTimers()
  const announcer = useShowAnnouncer()
  const { isMacAddinLesson, storePresentation, currentDeck } = useMacPresentation(announceUnknownSlide)

  /** PowerPoint's id of the slide that it shows. */
  let shownPPTsid: Id | undefined
  /** The same while the service does not know that slide yet. */
  let unknowPPTsid: Id | undefined
  let checkBlackPageTimer: number | undefined
  /** A show that the class has not been told of, because its presentation is still being created. */
  let untoldShow: FromMacAddin<'showpresentation'> | undefined
  let cancelSettling = () => {}
  let hasCoveredShow = false
  let finishing = 0
  /** The first turn of a slide may come before the show's status is back from the main process. */
  let entered = Promise.resolve()
  let isLeaving = false
  onLeave(() => void (isLeaving = true))

  function getPPTSlideIndex(pptSlideId: Id | undefined, fallback: number): number {
    const slides = state.addin.slides ?? []
    if (slides.length === 0 || !pptSlideId) return fallback
    return slides.findIndex(slide => sameId(slide.pptSlideId, pptSlideId))
  }

  function coverShow(): void {
    hasCoveredShow = true
    bridge.send('mac-main-show')
    dispatch('setLessonStatus', LessonAllStatus.waiting)
    dispatch('setVisibleAddin', true)
    dispatch('setAddinStatus', AddinStatusMap.QR)
    bridge.send('set-always-top', { alwaysOnTop: true })
  }

  function showpresentation(message: FromMacAddin<'showpresentation'>): void {
    if (hasLeftShows()) return
    const { pptsid, slideindex } = message
    storePresentation()
    setShownSlide(getPPTSlideIndex(pptsid, slideindex - 1), pptsid)
    untoldShow = message
    tellShow()
    dispatch('setIsEnd', false)
    dispatch('setLessonStatus', LessonAllStatus.lessoning)
    entered = dispatchShared('setAddinStatus', AddinStatusMap.SCREENING)

    cancelSettling()
    // PowerPoint raises its own window while the show starts.
    cancelSettling = after(1000, () => bridge.send('set-always-top', { alwaysOnTop: true }))
  }

  /** Undefined while the service does not know the presentation. The slide has no id while that is new. */
  function showOn(index: number, { step = -1, total = 0 }: { step?: number; total?: number }) {
    const { id: presentation, pageSetup } = currentDeck() ?? {}
    const slideid = state.presentation?.slides[index]?.id
    const position = { slideindex: index < 0 ? -1 : index + 1, slideid, step, total }
    return presentation && ({ presentation, title: pageSetup!.title ?? '', ...position } satisfies Show)
  }

  /** Tells the class of the show, as soon as the service knows the presentation. */
  function tellShow(): void {
    const { pptsid, slideindex = 0, clientVersion } = untoldShow ?? {}
    const show = untoldShow && showOn(getPPTSlideIndex(pptsid, slideindex - 1), untoldShow)
    if (!show) return
    untoldShow = undefined
    const { slideindex: si, slideid: sid, presentation, step, total } = show
    void changeLesson({ si, sid, presentation, step, total })
    announcer.announceShow(show)
    if (!clientVersion) return
    const name = AddinActionName.SHOW_PRESENTATION
    reportAddinOPEvent({ name, client: 'ppt', clientVersion, presentationId: presentation }, lessonId.value)
  }

  function setShownSlide(index: number, pptsid: Id | undefined): void {
    // Until the service knows it, the lesson's presentation is the one before.
    const slide = index < 0 || !currentDeck() ? undefined : state.presentation?.slides[index]
    shownPPTsid = pptsid
    unknowPPTsid = slide?.id ? undefined : pptsid
    dispatch('setSlide', (slide as Slide | undefined) ?? null)
    dispatch('setSlideIndex', index)
    watchForBlackPage(index === (state.addin.slides?.length ?? 0) - 1)
  }

  function slideNavMacAddin({
    pptsid,
    to,
    step = -1,
    total = 0,
    im = true,
  }: Omit<FromMacAddin<'slidenav'>, 'op'>): void {
    const index = getPPTSlideIndex(pptsid, Number(to) - 1)
    // The class sees a slide as it is before the first and after the last of its build steps.
    if (index >= 0 && total > 1 && step > 0 && step < total) return
    setShownSlide(index, pptsid)
    if (im) dispatch('setIsEnd', false)

    const show = showOn(index, { step, total })
    if (!show) return
    // Told later, the show would take the class back to its first slide.
    tellShow()
    announcer.announceSlide(show, im)
    if (show.slideid) void changeLesson({ si: index + 1, sid: show.slideid, presentation: show.presentation })
  }

  /** The service has got new slides. */
  function announceUnknownSlide(): void {
    if (state.addinStatus !== AddinStatusMap.SCREENING) return
    storePresentation()
    tellShow()
    const index = unknowPPTsid ? getPPTSlideIndex(unknowPPTsid, -1) : -1
    if (state.presentation?.slides[index]?.id) slideNavMacAddin({ pptsid: unknowPPTsid, to: index + 1 })
  }

  // Slides were added, deleted or moved.
  watch(
    () => state.addin.slides,
    (slides = [], before = []) => {
      if (!shownPPTsid || state.isEnd || state.addinStatus !== AddinStatusMap.SCREENING) return
      const numberOf = (id: Id | undefined) => slides.findIndex(slide => sameId(slide.pptSlideId, id)) + 1
      const si = numberOf(shownPPTsid)
      if (si > 0 && si !== state.slideIndex + 1) {
        dispatch('setSlideIndex', si - 1)
        announcer.renumberSlide(si)
        void changeLesson({ si })
      }
      const place = before.findIndex(({ pptSlideId }) => sameId(pptSlideId, shownPPTsid))
      if (si > 0 || place < 0 || slides[0]?.deck !== before[0]!.deck) return
      // The shown one is gone. PowerPoint shows the next and does not say so, but it does once it is told to go there.
      const next = before.slice(place).find(({ pptSlideId }) => numberOf(pptSlideId) > 0)
      const to = next ? numberOf(next.pptSlideId) : slides.length
      dispatch('sendAddinMsg', { op: 'navtoslide', to })
    },
  )

  /** Nothing tells when the show leaves its last slide, so the add-in is asked. */
  function watchForBlackPage(isLast: boolean): void {
    window.clearInterval(checkBlackPageTimer)
    if (!isLast) return
    const ask = () => dispatch('sendMacAddinMsg', { op: 'checkblackpage' })
    checkBlackPageTimer = window.setInterval(ask, blackPageInterval)
  }

  function blackpage(): void {
    watchForBlackPage(false)
    if (hasLeftShows()) return
    dispatch('setSlide', null)
    dispatch('setSlideIndex', -1)
    dispatch('setIsEnd', true)
  }

  function showfinished(): void {
    cancelSettling()
    watchForBlackPage(false)
    untoldShow = undefined
    shownPPTsid = unknowPPTsid = undefined
    if (!lessonId.value) return
    // The class may be following a document of our own by now.
    if (!state.fullscreen) announcer.endShow()
    // Whoever leaves the lesson decides what becomes of the window.
    if (isLeaving || (!state.visibleAddin && state.addinStatus === AddinStatusMap.QUIT)) return
    dispatch('setVisibleAddin', false)
    dispatch('setAddinStatus', AddinStatusMap.QUIT)
    const showsOwnView = state.visibleWPS || state.visibleCollection || state.pdfURL !== null
    // Nothing else on the screen tells that the class still hears and sees the teacher.
    const minimize = !showsOwnView && !onAir.isSending
    finishing = requestAnimationFrame(() => bridge.send('mac-show-finished', { minimize }))
  }

  useMacAddinMessages({
    beginslideshow() {
      cancelAnimationFrame(finishing)
      return takeProjector('addin', coverShow)
    },
    showpresentation,
    async slidenav(message) {
      await entered
      if (state.addinStatus === AddinStatusMap.SCREENING) slideNavMacAddin(message)
    },
    blackpage,
    showfinished,
  })

  // The next page must not stay in full screen above everything else.
  onBeforeUnmount(() => {
    watchForBlackPage(false)
    if (!hasCoveredShow) return
    bridge.send('set-always-top', { alwaysOnTop: false })
    bridge.send('mac-show-finished', { minimize: false })
  })

  return { isMacAddinLesson }
}
