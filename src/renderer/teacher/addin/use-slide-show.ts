import { bridge } from '@/renderer/common/bridge'
import type { BusMessages } from '@/renderer/common/bus-messages'
import { eventBus } from '@/renderer/common/event-bus'
import { useTimers } from '@/renderer/common/use-timers'
import { changeLesson } from '@/renderer/features/lesson/change-lesson'
import { handleSetNotIgnoreMouse, ignoreMouseSoon } from '@/renderer/features/lesson/click-through'
import { useLessonSession } from '@/renderer/features/lesson/lesson-session'
import { getPresentation } from '@/renderer/features/slides/presentation-calls'
import { useShowAnnouncer } from '@/renderer/features/slides/show-announcer'
import type { FromAddin } from '@/shared/addin-messages'
import { AddinActionName, AddinStatusMap, LessonAllStatus, sceneStatusMap } from '@/shared/constants'
import type { OutgoingMessage } from '@/shared/lesson-messages'
import { sameId, type Id } from '@/shared/records/id'
import type { Slide } from '@/shared/records/presentation'
import { useStore } from '@/store'
import { watch, type Ref } from 'vue'
import { useRoute } from 'vue-router'
import { activate, showWinTop } from '../common/addin/messages'
import { reportAddinOPEvent } from '../common/addin/reports'
import { useAddinMessages } from '../common/addin/use-addin-messages'

/** Follows the running slide show and passes it on to the class. `showAddinPPT` is set by the lesson's first show. */
export function useSlideShow(showAddinPPT: Ref<boolean>): void {
  const { lessonId, onLeave, onMessages } = useLessonSession()
  const { state, dispatch } = useStore()
  const { after } = useTimers()
  const route = useRoute()
  const announcer = useShowAnnouncer(() => state.addinStatus === AddinStatusMap.SCREENING)
  let cancelSettling = () => {}
  let isLeaving = false
  onLeave(() => void (isLeaving = true))

  /** For the base station of the answer devices. */
  const tellBaseStation = (message: BusMessages['VOTE_PRESENTATION']) =>
    state.featureFlags.vote && eventBus.emit('VOTE_PRESENTATION', message)

  /** The service's record of a slide, or the add-in's while that is being fetched. */
  function findSlide(number: number, id: Id | undefined): { slide: Slide; index: number } | undefined {
    const fetched = state.presentation?.slides[number - 1]
    if (fetched && sameId(fetched.id, id)) return { slide: fetched as Slide, index: number - 1 }
    const slides = state.exePresentation?.slides ?? []
    const index = slides.findIndex(slide => sameId(slide.id, id) || sameId(slide.slideId, id))
    return index < 0 ? undefined : { slide: slides[index] as Slide, index }
  }

  /** The shows that run, the one on the screen last: each open file can have one. */
  const shows = new Map<string, FromAddin<'showpresentation'>>()
  watch(
    () => state.addinStatus,
    status => status === AddinStatusMap.NO && shows.clear(),
  )

  function showpresentation(message: FromAddin<'showpresentation'>): void {
    const { presentation, slideindex, slideid, step, total } = message
    shows.delete(String(presentation))
    shows.set(String(presentation), { ...message, preslocalpath: undefined })
    tellBaseStation({ command: 'showpresentation', val: message })
    void changeLesson({ si: slideindex, sid: slideid, presentation, step, total })
    const found = findSlide(slideindex, slideid)
    if (found) {
      dispatch('setSlide', found.slide)
      dispatch('setSlideIndex', found.index)
    } else {
      console.error('presentation 中没有取到slideId')
    }
    if (!sameId(state.presentation?.id, presentation)) void getPresentation(presentation)
    dispatch('setIsEnd', false)
    announcer.announceShow(message)
    dispatch('setAddinStatus', AddinStatusMap.SCREENING)

    showWinTop()
    cancelSettling()
    // The presentation program raises its own window while the show starts.
    cancelSettling = after(1000, () => {
      // A menu or page that was opened meanwhile keeps the keyboard.
      if (state.scene === sceneStatusMap.ADDINSCREENING) activate()
      dispatch('setLessonStatus', LessonAllStatus.lessoning)
      bridge.send('set-always-top', { alwaysOnTop: true })
    })
    if (route.name === 'teacher' && !state.live.enableLive) ignoreMouseSoon('showpresentation')
    else handleSetNotIgnoreMouse('showpresentation')

    offerOriginalFile(message)
    onAfterShowPresentation()
  }

  function offerOriginalFile({
    lessonid,
    presentation,
    title,
    preslocalpath,
  }: FromAddin<'showpresentation'>) {
    if (!preslocalpath) return
    const total = (state.presentation ?? state.exePresentation)?.slides.length ?? 0
    const val = { lessonId: lessonid, presId: presentation, title, total, localPath: preslocalpath }
    eventBus.emit('UPLOAD', { command: 'TryUploadOriginFile', val })
  }

  function onAfterShowPresentation(): void {
    const name = showAddinPPT.value
      ? AddinActionName.CONTINUE_PRESENTATION
      : AddinActionName.SHOW_PRESENTATION
    if (state.exePresentation) reportAddinOPEvent({ ...state.exePresentation, name }, lessonId.value)
    showAddinPPT.value = true
  }

  function slideNavAddin(message: FromAddin<'slidenav'>): void {
    const { lessonid, presentation, to, slideid, step, total, im } = message
    const show = shows.get(String(presentation))
    if (presentation && slideid) {
      if (show) shows.set(String(presentation), { ...show, slideindex: to, slideid, step: step ?? -1, total })
      announcer.announceSlide({ lessonid, presentation, to, slideid, step: step ?? -1, total, im })
      void changeLesson({ si: to, sid: slideid, presentation })
      const shown =
        findSlide(to, slideid)?.slide ?? (state.presentation ?? state.exePresentation)?.slides[to - 1]
      // A repeat may arrive after the show has moved on to its black page.
      if (shown && (im || !state.isEnd)) dispatch('setSlide', shown as Slide)
    }
    dispatch('setSlideIndex', to - 1)
    if (im) dispatch('setIsEnd', false)
  }

  function showfinished(message: FromAddin<'showfinished'>): void {
    tellBaseStation({ command: 'showfinished', val: message })
    cancelSettling()
    announcer.endShow()
    if (!lessonId.value) return
    // If the add-in doesn't name the show that ended, all count as ended.
    if (!shows.delete(String(message.presentation))) shows.clear()
    const other = [...shows.values()].at(-1)
    if (other && !isLeaving) return showpresentation(other)
    const title = (state.presentation ?? state.exePresentation)?.title ?? ''
    dispatch('setSocketMsg', { ...message, title })
    handleSetNotIgnoreMouse('showfinished')
    // Whoever leaves the lesson decides what becomes of the window.
    if (isLeaving || (!state.visibleAddin && state.addinStatus === AddinStatusMap.QUIT)) return
    dispatch('setVisibleAddin', false)
    dispatch('setAddinStatus', AddinStatusMap.QUIT)
    const showsOwnView = state.visibleWPS || state.visibleCollection || state.pdfURL !== null
    bridge.send('teacher-quit-lesson', { minimize: !showsOwnView })
  }

  onMessages({
    // Its record could not be read without a network.
    hello() {
      const id = state.lesson?.presentation
      if (state.addinStatus === AddinStatusMap.SCREENING && !sameId(state.presentation?.id, id))
        void getPresentation(id)
    },
  })
  useAddinMessages({
    showpresentation,
    slidenav: slideNavAddin,
    showfinished,
    blackpage() {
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
      dispatch('setVisibleAddin', true)
      dispatch('setAddinStatus', AddinStatusMap.SCREENING)
      showWinTop()
    },
  })
}
