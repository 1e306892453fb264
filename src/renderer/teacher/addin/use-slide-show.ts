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
import type { Id } from '@/shared/records/id'
import { useStore } from '@/store'
import { watch, type Ref } from 'vue'
import { activate, hasLeftShows, showWinTop } from '../common/addin/messages'
import { reportAddinOPEvent } from '../common/addin/reports'
import { useAddinMessages } from '../common/addin/use-addin-messages'
import { useOnAir } from '../common/on-air'
import { followedShow, nextShows, noShows, type Show, type ShowMessage, type Shows } from './shows'
import type { useShowStart } from './use-show-start'

/** Follows PowerPoint's shows and passes them on to the class. `showAddinPPT` is set by the lesson's first one. */
export function useSlideShow(
  showAddinPPT: Ref<boolean>,
  switchPresentation: (id: Id) => void,
  {
    coverShow,
    moveToShow,
    isShareddesctop,
  }: Pick<ReturnType<typeof useShowStart>, 'coverShow' | 'moveToShow' | 'isShareddesctop'>,
): void {
  const { lessonId, onLeave } = useLessonSession()
  const { state, dispatch } = useStore()
  const { after } = useTimers()
  const announcer = useShowAnnouncer()
  const onAir = useOnAir()
  let cancelSettling = () => {}
  let shows = noShows
  let isLeaving = false
  function setShows(next: Shows): void {
    shows = next
    // It is asked about the one that has begun.
    if (!next.begun) isShareddesctop.value = false
  }
  onLeave(() => {
    isLeaving = true
    setShows(noShows)
  })
  // Something else has taken their place, or PowerPoint has crashed. One that is turned again comes back.
  watch(
    () => state.visibleAddin && state.addinStatus !== AddinStatusMap.NO,
    isShown => {
      if (isShown) return
      cancelSettling()
      setShows(noShows)
    },
    { flush: 'sync' },
  )

  /** For the base station of the answer devices. */
  const tellBaseStation = (message: BusMessages['VOTE_PRESENTATION']) =>
    state.featureFlags.vote && eventBus.emit('VOTE_PRESENTATION', message)

  // Its record has come, or a newer one.
  watch(shownSlide, slide => state.visibleAddin && slide && dispatch('setSlide', slide))

  function follow(message: ShowMessage): void {
    const before = followedShow(shows)
    setShows(nextShows(shows, message, state.lesson?.shows))
    const show = followedShow(shows)
    if (message.op === 'showfinished' && !show && !shows.begun) return finish(message)
    if (!show || show === before) return
    if (message.op !== 'slidenav' || !before) return enter(show)
    if (show.place !== before.place) moveToShow(show.place)
    const { place: _, ...announced } = show
    announcer.announceSlide(announced, message.im)
    turn(show)
  }

  function turn({ presentation, slideindex: to, slideid, step, total }: Show): void {
    // A repeat may arrive after the show has moved on to its black page.
    if (state.isEnd) return
    switchPresentation(presentation)
    dispatch('setSlide', findSlide(slideid) ?? { id: slideid })
    dispatch('setSlideIndex', to - 1)
    void changeLesson({ si: to, sid: slideid, presentation, step, total })
  }

  function enter(show: Show): void {
    const { place, ...message } = show
    coverShow(place)
    dispatch('setVisibleAddin', true)
    void changeLesson({ shows: { [String(show.presentation)]: show } })
    tellBaseStation({ command: 'showpresentation', val: message })
    dispatch('setIsEnd', false)
    announcer.announceShow(message)
    turn(show)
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
    const name = showAddinPPT.value
      ? AddinActionName.CONTINUE_PRESENTATION
      : AddinActionName.SHOW_PRESENTATION
    const { presentation: presentationId } = show
    if (state.exePresentation)
      reportAddinOPEvent({ ...state.exePresentation, presentationId, name }, lessonId.value)
    showAddinPPT.value = true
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

  function finish(message: FromAddin<'showfinished'>): void {
    cancelSettling()
    if (!lessonId.value) return
    const { presentation } = message
    const title = (state.presentationMap[presentation] ?? state.presentation)?.title ?? ''
    // The class may be following a document of our own by now.
    if (!state.fullscreen) announcer.endShow({ presentation, title })
    // Whoever leaves the lesson decides what becomes of the window.
    if (isLeaving || (!state.visibleAddin && state.addinStatus === AddinStatusMap.QUIT)) return
    dispatch('setVisibleAddin', false)
    dispatch('setAddinStatus', AddinStatusMap.QUIT)
    // Nothing else on the screen tells that the class still hears and sees the teacher.
    bridge.send('teacher-quit-lesson', { minimize: !state.visibleLesson && !onAir.isSending })
  }

  /** What PowerPoint still reports after the class has gone on to something else is not for it. */
  const unlessLeft =
    <Message>(handler: (message: Message) => void) =>
    (message: Message) =>
      isLeaving || hasLeftShows() || handler(message)

  useAddinMessages({
    beginslideshow: unlessLeft(follow),
    showpresentation: unlessLeft(message => {
      follow(message)
      offerOriginalFile(message)
    }),
    slidenav: unlessLeft(({ presentation, slideid, step = -1, ...message }) => {
      if (message.im) dispatch('setIsEnd', false)
      if (presentation && slideid) return follow({ ...message, presentation, slideid, step })
      dispatch('setSlide', {})
      dispatch('setSlideIndex', message.to - 1)
    }),
    showfinished(message) {
      void changeLesson({ shows: { [String(message.presentation)]: null } })
      tellBaseStation({ command: 'showfinished', val: message })
      follow(message)
    },
    blackpage: unlessLeft(() => {
      dispatch('setSlide', {})
      dispatch('setIsEnd', true)
    }),
    videostatuschanged: message =>
      message.status && dispatch('setSocketMsg', message as OutgoingMessage<'videostatuschanged'>),
    // The add-in is back, and its show has been running all along.
    helloexe: unlessLeft(({ lessonid, presentation, sid: slideid, si }) => {
      const { step = -1, total = 0 } = state.lesson ?? {}
      if (lessonid && presentation && slideid)
        follow({ op: 'slidenav', lessonid, presentation, to: Number(si), slideid, step, total, im: true })
    }),
  })
}
