import { bridge } from '@/renderer/common/bridge'
import { useLessonSession } from '@/renderer/features/lesson/lesson-session'
import { useLessonView } from '@/renderer/features/lesson/use-lesson-view'
import { restingLayout } from '@/renderer/features/meeting/layouts/layout-choice'
import { AddinStatusMap, LessonAllStatus, MeetingMode, QRCodeSize } from '@/shared/constants'
import { useStore } from '@/store'
import { watch, type Ref } from 'vue'
import { useRoute, useRouter } from 'vue-router'

/** What follows for the window and the page from each stage of the add-in's slide show. */
export function useAddinStatus(showAddinPPT: Ref<boolean>): void {
  const { lessonId } = useLessonSession()
  const { state, dispatch } = useStore()
  const { isInteractive } = useLessonView()
  const router = useRouter()
  const route = useRoute()

  const setLayout = (layout: MeetingMode) => isInteractive.value && dispatch('setMeetingLayout', layout)
  const dropFromTop = () => state.localSharing || bridge.send('set-always-top', { alwaysOnTop: false })

  function onViewOpened(): void {
    bridge.send('set-always-top', { alwaysOnTop: true })
    setLayout(MeetingMode.ACTIVE)
    const isOnlyFile = state.allPresentation.list.length <= 1 && state.addinStatus !== AddinStatusMap.QUIT
    dispatch('setAddinStatus', !showAddinPPT.value || isOnlyFile ? AddinStatusMap.QR : AddinStatusMap.INIT)
  }

  function onStatus(status: AddinStatusMap): void {
    if (status === AddinStatusMap.SCREENING) return void setLayout(MeetingMode.ACTIVE)
    // The add-in has crashed, and the teacher has to get at the presentation program.
    if (status === AddinStatusMap.NO && state.visibleAddin) dropFromTop()
    if (status !== AddinStatusMap.QR && status !== AddinStatusMap.QUIT) return
    // A document of our own has taken the show's place.
    if (status === AddinStatusMap.QUIT && state.visibleLesson) return
    setLayout(restingLayout(state))
    dispatch('setQRCode', QRCodeSize.BIG)
    if (status === AddinStatusMap.QR) return
    dispatch('setLessonStatus', LessonAllStatus.exit)
    if (route.name !== 'teacher') void router.replace({ name: 'teacher', query: { id: lessonId.value } })
  }

  // Synchronous, so that its status goes out before that of the add-in's next message.
  watch(
    () => state.visibleAddin,
    isVisible => (isVisible ? onViewOpened() : dropFromTop()),
    { flush: 'sync' },
  )
  watch(() => state.addinStatus, onStatus)
  // A show that was lost in a crash never reports its end, and must not keep the keys from a document of our own.
  watch(
    () => state.visibleLesson && state.visibleAddin && state.addinStatus <= AddinStatusMap.STARTING,
    isLost => isLost && dispatch('setVisibleAddin', false),
  )
  watch(
    () => state.QRFullScreen,
    isFull => {
      if (isFull) setLayout(MeetingMode.DEFAULT)
      else if (state.visibleAddin || state.visibleLesson) setLayout(MeetingMode.ACTIVE)
    },
  )
}
