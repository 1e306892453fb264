import { useLessonSession } from '@/renderer/features/lesson/lesson-session'
import { lessonCommand } from '@/renderer/features/presenter/lesson-commands'
import { currentSource } from '@/renderer/features/slides/presentation-source'
import { useSlideNavigation } from '@/renderer/features/slides/slide-navigation'
import { LessonAllStatus } from '@/shared/constants'
import { useStore } from '@/store'

/** Lets the teacher's phone drive the show. */
export function useRemoteCommands(): void {
  const { state, dispatch } = useStore()
  const { showProsentation } = useSlideNavigation()

  function tryShowpresentation(): void {
    const handleEnter = lessonCommand('handleEnter')
    if (handleEnter && state.lessonStatus >= LessonAllStatus.canStartLesson) return handleEnter()
    if (state.QRFullScreen) dispatch('setQRFullScreen', false)
    // Outside full screen the class would get the first slide and no other.
    const handleFullscreen = currentSource()?.handleFullscreen
    if (handleFullscreen && !state.fullscreen) handleFullscreen()
    else showProsentation()
  }

  useLessonSession().onMessages({
    tryshowpresentation: tryShowpresentation,
    next: () => currentSource()?.next(),
    prev: () => currentSource()?.prev(),
    navtoslide: message => currentSource()?.navtoslide(message),
    endshow: () => currentSource()?.endshow(),
  })
}
