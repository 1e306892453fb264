import { useTimers } from '@/renderer/common/use-timers'
import { useLessonSession } from '@/renderer/features/lesson/lesson-session'
import type { MessageFields } from '@/shared/lesson-messages'
import { sameId, type Id } from '@/shared/records/id'
import { useStore } from '@/store'
import { createSharedComposable } from '@vueuse/core'
import { watch } from 'vue'

type Show = MessageFields<'showpresentation'>
type ShownSlide = MessageFields<'slidenav'>

/** The class follows one show at a time, whoever shows it. */
const useCurrentShow = createSharedComposable(() => {
  const { isConnected, isTakenOver, onMessages, send } = useLessonSession()
  const { state } = useStore()
  const { after } = useTimers()
  let told: { show: Show; isRunning: () => boolean; slide?: ShownSlide } | undefined
  /** The show that has ended last. */
  let ended: MessageFields<'showfinished'> | undefined
  let cancelRepeat = () => {}
  /** Sends the repeat that is waiting, if there is one. */
  let sendRepeat: (() => void) | undefined

  function dropRepeat(): void {
    cancelRepeat()
    sendRepeat = undefined
  }

  function tellSlide(slide: ShownSlide): void {
    send('slidenav', slide)
    if (told) told.slide = slide
  }

  /** What was sent while the socket was down is lost. `classHas` is what the service reports after a reconnect. */
  function catchUp(classHas: { presentation?: Id; slideid?: Id }): void {
    const knows = (presentation: Id) => classHas.slideid && sameId(classHas.presentation, presentation)
    if (ended && knows(ended.presentation)) send('showfinished', ended)
    const { id: presentation, slides = [] } = state.presentation ?? {}
    if (state.visibleLesson && presentation && slides.length > 0)
      send('presentationupdated', { presentation, datacompleted: false, clone: false })
    if (!told?.isRunning()) return
    const { show, slide } = told
    if (!knows(show.presentation)) send('showpresentation', show)
    if (!slide) return
    // The answer also names the problems that were sent meanwhile.
    send('slidenav', { ...slide, im: true })
    // Students follow the repeat, and the hello does not tell whether that has arrived.
    if (!slide.im) send('slidenav', slide)
  }
  onMessages({ hello: message => void (isTakenOver.value || catchUp(message)) })
  // The class still sees the colleague's slides. While disconnected, the next hello does this.
  watch(isTakenOver, taken => void (taken || !isConnected() || catchUp({})))

  /** PowerPoint's own repeat may come when the slide is settled. */
  function isSettled({ slideid, to, step }: ShownSlide): boolean {
    const last = told?.slide
    return last?.im === false && sameId(last.slideid, slideid) && last.to === to && last.step === step
  }

  function settleSlide(): void {
    dropRepeat()
    if (told?.isRunning() && told.slide?.im) tellSlide({ ...told.slide, im: false })
  }

  function announceSlide(slide: ShownSlide, isRepeated: boolean, show = told?.show): void {
    dropRepeat()
    if (told && show) told.show = show
    if (!slide.im && isSettled(slide)) return
    tellSlide(slide)
    if (!isRepeated) return
    const interval = Number(state.normalSet.SlideNavInterval ?? 2500) || 0
    sendRepeat = () => {
      sendRepeat = undefined
      tellSlide({ ...slide, im: false })
    }
    // Even a timer of 0 would keep the students waiting until the new slide is painted here.
    if (interval > 0) cancelRepeat = after(interval, sendRepeat)
    else sendRepeat()
  }

  return {
    dropRepeat,
    announceShow(show: Show, isRunning: () => boolean): void {
      dropRepeat()
      // The phone can have the running show announced again, whoever shows it.
      const isRepeated = told?.isRunning() && !isRunning()
      told = { show, isRunning: isRepeated ? told!.isRunning : isRunning }
      ended = undefined
      send('showpresentation', show)
    },
    announceSlide,
    settleSlide,
    renumberSlide: (to: number) => told?.slide && announceSlide({ ...told.slide, to, im: true }, true),
    end(isRunning: () => boolean) {
      // Another show may have begun already.
      if (told?.isRunning !== isRunning) return undefined
      // The last slide must not reach the class after the end of the show.
      cancelRepeat()
      sendRepeat?.()
      ended = { presentation: told.show.presentation, title: told.show.title }
      told = undefined
      return ended
    },
  }
})

/**
 * The result takes the class to the shown slide at once. It is called before the class is taken on to something else,
 * because a repeat that came later would take it back.
 */
export const useSettleSlide = () => useCurrentShow().settleSlide

/**
 * Tells the class of a slide show, and repeats after a reconnect what it has missed. Our own views and PowerPoint have
 * one each; `isRunning` says whether theirs is still on the screen.
 */
export function useShowAnnouncer(isRunning: () => boolean) {
  const current = useCurrentShow()
  return {
    announceShow: (show: Show) => current.announceShow(show, isRunning),
    /**
     * With `isRepeated` the slide is sent again once the teacher has stayed on it for the configured time. It can belong
     * to another `show` than the one that was announced last.
     */
    announceSlide: (slide: ShownSlide, isRepeated = false, show?: Show) =>
      current.announceSlide(slide, isRepeated, show),
    /** The slide that was announced last has another number now. */
    renumberSlide: current.renumberSlide,
    /** The slide that was announced last is not shown any more. */
    dropRepeat: current.dropRepeat,
    /** The show is over. Returns what the class has to be told, if it knows of the show. */
    endShow: () => current.end(isRunning),
  }
}
