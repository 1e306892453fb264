import { bridge } from '@/renderer/common/bridge'
import { dispatchShared } from '@/renderer/common/dispatch-shared'
import { foldedLayout } from '@/renderer/features/meeting/layouts/layout-choice'
import type { CollectionDeck } from '@/shared/records/collection'
import { useStore } from '@/store'
import { toRaw } from 'vue'
import { tryFullscreen } from '../../common/addin/messages'
import { pathOfShow } from '../../common/addin/open-presentations'
import { isOpening } from '../../common/projector'

/**
 * Notes what the teacher's screen shows. The returned function opens that again, once its presentation is back in the
 * store, `inWindow` without its full screen. A cloud document stays closed: only its own page can open one.
 */
export function rememberView(): (options?: { inWindow?: boolean }) => Promise<void> {
  const { state, dispatch } = useStore()
  const { visibleAddin, fullscreen, pdfURL } = state
  const path = visibleAddin && pathOfShow()
  const deck = state.visibleCollection ? (toRaw(state.collection) as CollectionDeck | null) : null

  return async function reopenView({ inWindow = false } = {}) {
    const hasView = Boolean(deck ?? pdfURL)
    // A show that goes on keeps the window as it is.
    if (!hasView || !fullscreen || inWindow) bridge.send('toggle-full-screen', false)
    // What the teacher has chosen meanwhile takes its place.
    if (path && !hasView && !inWindow && !isOpening()) tryFullscreen(path)
    // Nothing is left that the participants would cover, until PowerPoint's show is back.
    if (!hasView) return dispatch('setMeetingLayout', foldedLayout(state))
    if (deck) {
      dispatch('setCollection', deck)
      dispatch('setVisibleCollection', true)
    } else {
      dispatch('setPdfURL', { ...pdfURL!, resume: true })
    }
    dispatch('setVisibleLesson', true)
    if (!fullscreen || inWindow) return
    await bridge.invoke('teacher-lesson-fullscreen')
    await dispatchShared('setFullscreen', true)
  }
}
