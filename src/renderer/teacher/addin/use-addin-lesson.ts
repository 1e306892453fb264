import { bridge } from '@/renderer/common/bridge'
import { sleep } from '@/renderer/common/common-utils'
import { useTimers } from '@/renderer/common/use-timers'
import { useLessonSession } from '@/renderer/features/lesson/lesson-session'
import { AddinStatusMap } from '@/shared/constants'
import { useStore } from '@/store'
import { onBeforeUnmount } from 'vue'
import { useRoute } from 'vue-router'
import { endshow, tryFullscreen, updateLesson, updateUser } from '../common/addin/messages'
import { useAddinMessages } from '../common/addin/use-addin-messages'

/** Tells the presentation add-in when the lesson starts, is left and ends. */
export function useAddinLesson(): void {
  const { lessonId, onReady, onMessages, onLeave, onEnded } = useLessonSession()
  const { state, dispatch } = useStore()
  const { after } = useTimers()
  const fromAddin = useRoute().query.from === 'addin'

  const isLinked = () => state.addinStatus !== AddinStatusMap.NO
  const detachFromLesson = () =>
    dispatch('sendAddinMsg', { op: 'updatelesson', role: 'exe', haslessons: true })

  function closeShow(): void {
    endshow()
    dispatch('setVisibleAddin', false)
    detachFromLesson()
  }

  function startShow(): void {
    if (state.allPresentation.currPath) tryFullscreen()
    // Nothing is open that could be shown, and the window needs its title bar.
    else if (state.addinStatus === AddinStatusMap.QR && !state.visibleAddin)
      dispatch('setAddinStatus', AddinStatusMap.STARTING)
  }

  onReady(lesson => {
    // The lesson was prepared above PowerPoint. The show takes the window back there.
    if (fromAddin && bridge.platform === 'darwin') bridge.send('set-always-top', { alwaysOnTop: false })
    if (!isLinked()) return
    const { addinStatus } = state
    updateUser()
    updateLesson(lesson)
    if (fromAddin) dispatch('setAddinStatus', AddinStatusMap.QR)
    if (fromAddin || addinStatus === AddinStatusMap.SCREENING) after(1000, startShow)
    else if (addinStatus === AddinStatusMap.QUIT) dispatch('setAddinStatus', AddinStatusMap.STARTING)
  })

  onMessages({
    forcequit(message) {
      if (state.visibleAddin) dispatch('sendAddinMsg', { ...message })
    },
  })

  useAddinMessages({
    // There will be no show, and the window needs its title bar.
    showpresfailed() {
      if (state.addinStatus === AddinStatusMap.QR && !state.visibleAddin)
        dispatch('setAddinStatus', AddinStatusMap.STARTING)
    },
  })

  /** The end of the lesson has been asked for. If it is refused, the page goes all the same. */
  let isEnding = false
  onBeforeUnmount(() => {
    if (!isEnding || !isLinked()) return
    dispatch('setAddinStatus', AddinStatusMap.QUIT)
    closeShow()
  })

  onLeave(async reason => {
    isEnding = reason === 'end'
    // An end may still be refused, so it is passed on only in `onEnded`. An unused client has told the add-in.
    if (!isLinked() || reason === 'end' || reason === 'unused') return
    if (reason === 'quit') return detachFromLesson()
    dispatch('setAddinStatus', AddinStatusMap.QUIT)
    closeShow()
    await sleep(300)
  })

  onEnded(() => {
    isEnding = false
    if (!isLinked() && !state.visibleAddin) return
    if (isLinked()) closeShow()
    const message = { op: 'lessonfinished', lessonid: lessonId.value } as const
    dispatch('sendAddinMsg', message)
    dispatch('setSocketMsg', message)
    dispatch('resetAddin', AddinStatusMap.STARTING)
  })
}
