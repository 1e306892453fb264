import { bridge } from '@/renderer/common/bridge'
import type { BusMessages } from '@/renderer/common/bus-messages'
import { eventBus } from '@/renderer/common/event-bus'
import { useTimers } from '@/renderer/common/use-timers'
import { changeLesson } from '@/renderer/features/lesson/change-lesson'
import { useLessonSession } from '@/renderer/features/lesson/lesson-session'
import { useShowAnnouncer } from '@/renderer/features/slides/show-announcer'
import { findSlide, shownSlide } from '@/renderer/features/slides/shown-slide'
import type { FromAddin } from '@/shared/addin-messages'
import { AddinActionName, AddinStatusMap, LessonAllStatus, sceneStatusMap } from '@/shared/constants'
import type { OutgoingMessage } from '@/shared/lesson-messages'
import { sameId, type Id } from '@/shared/records/id'
import { useStore } from '@/store'
import { onScopeDispose, watch, type Ref } from 'vue'
import {
  activate,
  hasLeftShows,
  shows,
  showWinTop,
  type Show,
  type ShowPlace,
} from '../common/addin/messages'
import { reportAddinOPEvent } from '../common/addin/reports'
import { useAddinMessages } from '../common/addin/use-addin-messages'

/** Follows the running slide show and passes it on to the class. `showAddinPPT` is set by the lesson's first show. */
export function useSlideShow(
  showAddinPPT: Ref<boolean>,
  {
    switchPresentation,
    coverShow,
  }: { switchPresentation: (id: Id) => void; coverShow: (place: ShowPlace) => void },
): void {
  const { lessonId, onLeave } = useLessonSession()
  const { state, dispatch } = useStore()
  const { after } = useTimers()
  const announcer = useShowAnnouncer(() => state.addinStatus === AddinStatusMap.SCREENING)
  let cancelSettling = () => {}
  let isLeaving = false
  onLeave(() => void (isLeaving = true))

  /** For the base station of the answer devices. */
  const tellBaseStation = (message: BusMessages['VOTE_PRESENTATION']) =>
    state.featureFlags.vote && eventBus.emit('VOTE_PRESENTATION', message)

  function showSlide(presentation: Id, id: Id, number: number): void {
    switchPresentation(presentation)
    dispatch('setSlide', findSlide(id) ?? { id })
    dispatch('setSlideIndex', number - 1)
    void changeLesson({ si: number, sid: id, presentation })
  }
  // Its record has come, or a newer one.
  watch(shownSlide, slide => state.visibleAddin && slide && dispatch('setSlide', slide))

  watch(
    () => state.addinStatus,
    status => status === AddinStatusMap.NO && shows.clear(),
  )
  onScopeDispose(() => shows.clear())

  /** The class follows the show that was started or turned last. */
  const currentShow = () => [...shows.values()].at(-1)
  function keepShow(show: Show): void {
    shows.delete(String(show.presentation))
    shows.set(String(show.presentation), { ...show, preslocalpath: undefined })
  }

  let hasBegun = false
  /** A show that has begun, and not been entered yet, covers those that run. */
  const isNextWaiting = () =>
    hasBegun && (state.addinStatus === AddinStatusMap.INIT || state.addinStatus === AddinStatusMap.QR)

  /** Where the window lies: over the show that has begun last, or been returned to. */
  let place: ShowPlace = {}
  /** Two shows can run on two displays. */
  function moveTo({ left, top }: ShowPlace): void {
    if (state.visibleAddin && left === place.left && top === place.top) return
    place = { left, top }
    coverShow(place)
  }

  function showpresentation(message: FromAddin<'showpresentation'>): void {
    const { presentation, slideindex, slideid, step, total } = message
    hasBegun = false
    keepShow({ ...message, place })
    void changeLesson({ shows: { [String(presentation)]: currentShow()! } })
    tellBaseStation({ command: 'showpresentation', val: message })
    showSlide(presentation, slideid, slideindex)
    void changeLesson({ step, total })
    dispatch('setIsEnd', false)
    announcer.announceShow(message)
    dispatch('setAddinStatus', AddinStatusMap.SCREENING)

    showWinTop()
    cancelSettling()
    // The presentation program raises its own window while the show starts.
    cancelSettling = after(1000, () => {
      // A menu or page that was opened meanwhile keeps the keyboard.
      if (state.scene === sceneStatusMap.ADDINSCREENING && !state.activated) activate()
      dispatch('setLessonStatus', LessonAllStatus.lessoning)
      bridge.send('set-always-top', { alwaysOnTop: true })
    })
    offerOriginalFile(message)
    onAfterShowPresentation(presentation)
  }

  function offerOriginalFile({
    lessonid,
    presentation,
    title,
    preslocalpath,
  }: FromAddin<'showpresentation'>) {
    if (!preslocalpath) return
    const total = state.presentation?.slides.length ?? 0
    const val = { lessonId: lessonid, presId: presentation, title, total, localPath: preslocalpath }
    eventBus.emit('UPLOAD', { command: 'TryUploadOriginFile', val })
  }

  function onAfterShowPresentation(presentationId: Id): void {
    const name = showAddinPPT.value
      ? AddinActionName.CONTINUE_PRESENTATION
      : AddinActionName.SHOW_PRESENTATION
    if (state.exePresentation)
      reportAddinOPEvent({ ...state.exePresentation, presentationId, name }, lessonId.value)
    showAddinPPT.value = true
  }

  function slideNavAddin(message: FromAddin<'slidenav'>): void {
    const { lessonid, presentation, to, slideid, step, total, im } = message
    const known = shows.get(String(presentation))
    // After a restart, a show that runs below another is not known until it is turned.
    const show = known ?? (im ? state.lesson?.shows?.[String(presentation)] : undefined)
    // The class may have been taken to another show before this one's repeat.
    if (!im && show && show !== currentShow()) return
    if (hasLeftShows() || (!state.visibleAddin && !im)) return
    if (presentation && slideid) {
      // The one above has ended.
      if (show && !state.visibleAddin && !isLeaving)
        return returnTo({ ...show, slideindex: to, slideid, step: step ?? -1, total })
      if (show && state.addinStatus === AddinStatusMap.SCREENING) moveTo(show.place)
      if (show) keepShow({ ...show, slideindex: to, slideid, step: step ?? -1, total })
      if (show && isNextWaiting()) return
      announcer.announceSlide({ lessonid, presentation, to, slideid, step: step ?? -1, total, im })
      // A repeat may arrive after the show has moved on to its black page.
      if (im || !state.isEnd) showSlide(presentation, slideid, to)
    } else {
      dispatch('setSlide', {})
      dispatch('setSlideIndex', to - 1)
    }
    if (im) dispatch('setIsEnd', false)
  }

  /** PowerPoint does not report the slide again that it has been showing below. */
  function returnTo({ place, ...show }: Show): void {
    moveTo(place)
    dispatch('setVisibleAddin', true)
    showpresentation(show)
    const { lessonid, presentation, slideindex: to, slideid, step, total } = show
    announcer.announceSlide({ lessonid, presentation, to, slideid, step, total, im: true }, true)
  }

  function showfinished(message: FromAddin<'showfinished'>): void {
    const current = currentShow()
    const id = String(message.presentation)
    const below = state.lesson?.shows?.[id]
    const ended = shows.get(id) ?? (current && !isNextWaiting() && below)
    shows.delete(id)
    if (below) void changeLesson({ shows: { [id]: null } })
    if (ended && (ended !== current || isNextWaiting())) return
    // One that was only begun has ended, after another was entered.
    const isOther = message.presentation && !sameId(message.presentation, state.presentation?.id)
    if (!ended && isOther && current && !isNextWaiting()) return
    hasBegun = false
    tellBaseStation({ command: 'showfinished', val: message })
    cancelSettling()
    announcer.endShow()
    if (!lessonId.value) return
    // If the add-in doesn't name the show that ended, all count as ended, unless that has only been begun.
    if (!ended && state.addinStatus === AddinStatusMap.SCREENING) shows.clear()
    const other = currentShow()
    if (other && state.visibleAddin && !isLeaving) return returnTo(other)
    const title = (state.presentationMap[id] ?? state.presentation)?.title ?? ''
    // The class may be following a document of our own by now.
    if (!state.fullscreen) dispatch('setSocketMsg', { ...message, title })
    // Whoever leaves the lesson decides what becomes of the window.
    if (isLeaving || (!state.visibleAddin && state.addinStatus === AddinStatusMap.QUIT)) return
    dispatch('setVisibleAddin', false)
    dispatch('setAddinStatus', AddinStatusMap.QUIT)
    const showsOwnView = state.visibleWPS || state.visibleCollection || state.pdfURL !== null
    bridge.send('teacher-quit-lesson', { minimize: !showsOwnView })
  }

  useAddinMessages({
    beginslideshow({ left, top }) {
      hasBegun = true
      place = { left, top }
    },
    showpresentation: message => hasLeftShows() || showpresentation(message),
    slidenav: slideNavAddin,
    showfinished,
    blackpage() {
      if (hasLeftShows()) return
      dispatch('setSlide', {})
      dispatch('setIsEnd', true)
    },
    videostatuschanged: message =>
      message.status && dispatch('setSocketMsg', message as OutgoingMessage<'videostatuschanged'>),
    // The add-in is back, and its show has been running all along.
    helloexe({ presentation, lessonid, user, sid, si }) {
      const isOurShow =
        sameId(presentation, state.lesson?.presentation) &&
        sameId(lessonid, lessonId.value) &&
        sameId(user && (JSON.parse(user) as { id?: Id }).id, state.user?.id)
      if (!isOurShow || !sid || Number(si) - 1 !== state.slideIndex) return
      showSlide(presentation!, sid, Number(si))
      dispatch('setVisibleAddin', true)
      dispatch('setAddinStatus', AddinStatusMap.SCREENING)
      showWinTop()
    },
  })
}
