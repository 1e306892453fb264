/*
 * Moves the lesson in and out of full screen through the bridge and the store, and returns the
 * handlers for it. Two watchers react to the resulting state: entering full screen changes the
 * meeting layout, and the lesson status decides the size of the QR code and resets the layout
 * while the lesson waits.
 */
import { bridge } from '@/renderer/common/bridge'
import { dispatchShared } from '@/renderer/common/dispatch-shared'
import { useLessonView } from '@/renderer/features/lesson/use-lesson-view'
import { restingLayout } from '@/renderer/features/meeting/layouts/layout-choice'
import { LessonAllStatus, MeetingMode, QRCodeSize } from '@/shared/constants'
import { useStore } from '@/store'
import { watch } from 'vue'
import { clearProjector, dropWanted } from '../common/projector'

/** Full screen for a view of our own, and what the meeting and the QR code do around it. */
export function useLessonScreen({ bigCodeInShow = false } = {}) {
  const { state, dispatch } = useStore()
  const { isInteractive } = useLessonView()

  function setMeetingLayout(layout: MeetingMode): void {
    if (isInteractive.value) dispatch('setMeetingLayout', layout)
  }

  async function handleFullscreen(): Promise<void> {
    dropWanted()
    await bridge.invoke('teacher-lesson-fullscreen')
    await dispatchShared('setFullscreen', true)
  }

  async function handleExitFullscreen(): Promise<void> {
    dispatch('setLessonStatus', LessonAllStatus.exit)
    // The exit status is set in any case; only the window and the flag are left alone when there
    // is no full screen.
    if (!state.fullscreen) return
    await bridge.invoke('teacher-lesson-exitscreen')
    dispatch('setFullscreen', false)
  }

  function handleClosedLesson(): void {
    // Not awaited, but it runs up to its first `await`, so the exit status is dispatched before
    // the layout is chosen.
    void handleExitFullscreen()
    setMeetingLayout(restingLayout(state))
    clearProjector()
  }

  watch(
    () => state.fullscreen,
    isFull => isFull && setMeetingLayout(MeetingMode.ACTIVE),
  )
  watch(
    () => state.lessonStatus,
    status => {
      const isWaiting = status === LessonAllStatus.waiting || status === LessonAllStatus.canStartLesson
      // With `bigCodeInShow` the code stays big during the lesson as well. Any other status, such
      // as exit, makes it small.
      const hasBigCode = isWaiting || (bigCodeInShow && status === LessonAllStatus.lessoning)
      if (isWaiting) setMeetingLayout(MeetingMode.DEFAULT)
      dispatch('setQRCode', hasBigCode ? QRCodeSize.BIG : QRCodeSize.SMALL)
    },
  )

  return { handleFullscreen, handleExitFullscreen, handleClosedLesson, setMeetingLayout }
}
