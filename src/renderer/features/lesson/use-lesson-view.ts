import { AddinStatus, AddinStatusMap, LessonAllStatus, LessonStatus, LessonType } from '@/shared/constants'
import { useStore } from '@/store'
import { computed } from 'vue'

/** Which parts of the lesson page are visible, given what presents the slides and its state. */
export function useLessonView() {
  const { state } = useStore()
  const addinIs = (...stages: AddinStatusMap[]) => state.visibleAddin && stages.includes(state.addinStatus)
  const lessonIs = (...stages: LessonAllStatus[]) =>
    state.visibleLesson && stages.includes(state.lessonStatus)

  return {
    /** Classes of the page's root; its own styles and those of its layers depend on them. */
    stateClasses: computed(() => [
      AddinStatus[state.addinStatus],
      state.visibleLesson && LessonStatus[state.lessonStatus],
      { screenshare: state.localSharing, QRFullScreen: state.QRFullScreen },
    ]),
    isInteractive: computed(() => state.lesson?.type === LessonType.INTERACTIVE),
    /** The status panel and the presenter hints show while the class waits for the slides. */
    visibleAddinStatus: computed(
      () =>
        addinIs(AddinStatusMap.INIT, AddinStatusMap.QR) ||
        lessonIs(LessonAllStatus.waiting, LessonAllStatus.canStartLesson, LessonAllStatus.qr) ||
        state.QRFullScreen,
    ),
    visibleActionBar: computed(
      () =>
        !addinIs(AddinStatusMap.INIT, AddinStatusMap.QR) &&
        !lessonIs(LessonAllStatus.waiting, LessonAllStatus.canStartLesson) &&
        !state.QRFullScreen,
    ),
    /** The transparent area over the add-in's slide show. */
    visibleAddinContainer: computed(
      () =>
        addinIs(AddinStatusMap.SCREENING) ||
        (state.localSharing &&
          !state.visibleCollection &&
          !state.visibleWPS &&
          !state.pdfURL &&
          !state.visibleAddin),
    ),
  }
}
