import { useLessonSession } from '@/renderer/features/lesson/lesson-session'
import { lessonCommand } from '@/renderer/features/presenter/lesson-commands'
import { currentSource } from '@/renderer/features/slides/presentation-source'
import { useSlideNavigation } from '@/renderer/features/slides/slide-navigation'
import { LessonAllStatus } from '@/shared/constants'
import { useStore } from '@/store'
import { tryFullscreen } from '../common/addin/messages'
import { pathOfShow } from '../common/addin/open-presentations'

const [pageUp, pageDown] = [33, 34]

/** Lets the teacher's phone drive the show. */
export function useRemoteCommands(): void {
  const { state, dispatch } = useStore()
  const { showProsentation } = useSlideNavigation()

  function tryShowpresentation(): void {
    const source = currentSource()
    const handleEnter = lessonCommand('handleEnter')
    if (source && handleEnter && state.lessonStatus >= LessonAllStatus.canStartLesson) return handleEnter()
    if (state.QRFullScreen) dispatch('setQRFullScreen', false)
    // Nothing is on the screen that could be announced, but PowerPoint may have a file open.
    if (!source) tryFullscreen(pathOfShow())
    // Outside full screen the class would get the first slide and no other.
    else if (source.handleFullscreen && !state.fullscreen) source.handleFullscreen()
    else showProsentation()
  }

  useLessonSession().onMessages({
    tryshowpresentation: tryShowpresentation,
    // Like the keys, they act on what is open over the slides.
    next: () => dispatch('setKeyCode', pageDown),
    prev: () => dispatch('setKeyCode', pageUp),
    navtoslide: message => currentSource()?.navtoslide(message),
    endshow: () => currentSource()?.endshow(),
  })
}
