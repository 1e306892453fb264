import { useTimers } from '@/renderer/common/use-timers'
import { useLessonSession } from '@/renderer/features/lesson/lesson-session'
import type { MessageFields } from '@/shared/lesson-messages'
import { sameId, type Id } from '@/shared/records/id'
import { useStore } from '@/store'
import { createSharedComposable } from '@vueuse/core'
import { watch } from 'vue'

/** A slide show on one of its slides. */
export type Show = MessageFields<'showpresentation'>

/** The students' phones open the presentation meanwhile. */
const firstSlideDelay = 1000

const isSameSlide = (one: Show, other: Show | undefined) =>
  sameId(one.slideid, other?.slideid) && one.slideindex === other?.slideindex && one.step === other.step

/**
 * What the class follows: the blackboard while it covers the slides, otherwise the slide on the projector. Whoever shows
 * something says so here. Teachers' devices get each slide at once, and the class gets it when the teacher has stayed on it.
 */
export const useShowAnnouncer = createSharedComposable(() => {
  const { isConnected, isTakenOver, onMessages, send } = useLessonSession()
  const { state } = useStore()
  const { after } = useTimers()
  let show: Show | undefined
  /** The class has been taken to the show's slide. */
  let isFollowed = false
  /** The show that has ended last. */
  let ended: MessageFields<'showfinished'> | undefined
  /** The board that the class was taken to last. */
  let board: { id: Id; coversSlides: boolean } | undefined
  let cancelNext = () => {}

  function inTime(delay: number, step: () => void): void {
    cancelNext()
    cancelNext = after(delay, step)
  }

  function sendSlide(im: boolean): void {
    // The service may not know it yet.
    if (!show?.slideid) return
    const { presentation, slideindex: to, slideid, step, total } = show
    send('slidenav', { presentation, to, slideid, step, total, im })
  }

  function tellTeachers(): void {
    sendSlide(true)
    const interval = Number(state.normalSet.SlideNavInterval ?? 2500) || 0
    // Even a timer of 0 would keep the students waiting until the new slide is painted here.
    if (interval > 0) inTime(interval, tellClass)
    else tellClass()
  }

  function tellClass(): void {
    if (!board?.coversSlides) takeToSlide()
  }

  function takeToSlide(): void {
    if (isFollowed) return
    cancelNext()
    isFollowed = true
    sendSlide(false)
  }

  /** Takes the class to the board, or back to the slide. */
  function tellPlace(): void {
    const localdt = Date.now()
    if (board) send(board.coversSlides ? 'boardnav' : 'boardclose', { boardid: board.id, localdt })
    isFollowed = false
    tellClass()
  }

  /** What was sent while the socket was down is lost. `classHas` is what the service reports after a reconnect. */
  function catchUp(classHas: { presentation?: Id; slideid?: Id }): void {
    const knows = (other: Id) => classHas.slideid && sameId(classHas.presentation, other)
    if (ended && knows(ended.presentation)) send('showfinished', ended)
    const { id: presentation, slides = [] } = state.presentation ?? {}
    if (state.visibleLesson && presentation && slides.length > 0)
      send('presentationupdated', { presentation, datacompleted: false, clone: false })
    if (show && !knows(show.presentation)) send('showpresentation', show)
    // The answer also names the problems that were sent meanwhile.
    sendSlide(true)
    tellPlace()
  }
  onMessages({ hello: message => void (isTakenOver.value || catchUp(message)) })
  // The class still sees the colleague's slides. While disconnected, the next hello does this.
  watch(isTakenOver, taken => void (taken || !isConnected() || catchUp({})))

  function announceSlide(next: Show, im = true): void {
    isFollowed &&= isSameSlide(next, show)
    show = next
    if (im) tellTeachers()
    else tellClass()
  }

  /** The class is at the board as long as it covers the slides. */
  function showBoard(id: Id, coversSlides: boolean): void {
    if (sameId(board?.id, id) && board?.coversSlides === coversSlides) return
    board = { id, coversSlides }
    tellPlace()
  }

  return {
    /** Its slide follows by itself. */
    announceShow(next: Show): void {
      show = next
      isFollowed = false
      ended = undefined
      send('showpresentation', show)
      inTime(firstSlideDelay, tellTeachers)
    },
    /** Without `im` the class is taken there at once. */
    announceSlide,
    /** The slide that was announced last has another number now. */
    renumberSlide: (slideindex: number) => show && announceSlide({ ...show, slideindex }),
    /** After a restart, only the caller knows of the show. */
    endShow(unknown?: MessageFields<'showfinished'>): void {
      const { presentation, title } = show ?? unknown ?? {}
      if (!presentation) return
      // The class keeps the last slide, also for when a board is closed. It must not come after the end of the show.
      takeToSlide()
      ended = { presentation, title: title! }
      show = undefined
      send('showfinished', ended)
      if (board?.coversSlides) tellPlace()
    },
    /** The class is taken to a board that has just been created. */
    announceBoard(created: MessageFields<'newboard'>): void {
      board = { id: created.boardid, coversSlides: true }
      send('newboard', created)
    },
    showBoard,
    /** The teacher is back at the slides. After a restart, only the caller knows from which board. */
    leaveBoard: (id = board?.id) => id && showBoard(id, false),
  }
})
