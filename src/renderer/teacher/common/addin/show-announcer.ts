import { useLessonSession } from '@/renderer/features/lesson/lesson-session'
import { AddinStatusMap } from '@/shared/constants'
import type { OutgoingMessage } from '@/shared/lesson-messages'
import { sameId, type Id } from '@/shared/records/id'
import { useStore } from '@/store'
import { watch } from 'vue'

/** Tells the class of the add-in's slide show, and repeats after a reconnect what it has missed. */
export function useShowAnnouncer() {
  const { isConnected, isTakenOver, onMessages } = useLessonSession()
  const { state, dispatch } = useStore()
  let told: { show: OutgoingMessage<'showpresentation'>; slide?: OutgoingMessage<'slidenav'> } | undefined

  /** The show that has ended last. */
  let ended: typeof told

  /** What was sent while the socket was down is lost. `classHas` is what the service reports after a reconnect. */
  function catchUp({ presentation, slideid }: { presentation?: Id; slideid?: Id }): void {
    // A full-screen show of our own has been announced in its place.
    if (ended && !state.fullscreen && slideid && sameId(presentation, ended.show.presentation)) {
      const { lessonid, title } = ended.show
      dispatch('setSocketMsg', {
        op: 'showfinished',
        lessonid,
        presentation: ended.show.presentation,
        title,
      })
    }
    if (!told || state.addinStatus !== AddinStatusMap.SCREENING) return
    const { show, slide } = told
    const knowsShow = slideid && sameId(presentation, show.presentation)
    if (!knowsShow) dispatch('setSocketMsg', show)
    if (!slide) return
    // The answer also names the problems that were sent meanwhile.
    dispatch('setSocketMsg', { ...slide, im: true })
    // Students follow the repeat, and the hello does not tell whether that has arrived.
    if (!slide.im) dispatch('setSocketMsg', slide)
  }
  onMessages({ hello: message => void (isTakenOver.value || catchUp(message)) })
  // The class still sees the colleague's slides. While disconnected, the next hello does this.
  watch(isTakenOver, taken => void (taken || !isConnected() || catchUp({})))

  return {
    announceShow(show: OutgoingMessage<'showpresentation'>): void {
      dispatch('setSocketMsg', show)
      told = { show }
      ended = undefined
    },
    announceSlide(slide: OutgoingMessage<'slidenav'>): void {
      dispatch('setSocketMsg', slide)
      if (told) told.slide = slide
    },
    /** The show is over. */
    reset(): void {
      ended = told ?? ended
      told = undefined
    },
  }
}
