import { AddinStatus, AddinStatusMap, LessonAllStatus, LessonStatus, LessonType } from '@/shared/constants'
import { useStore } from '@/store'
import { computed } from 'vue'

/** What of the lesson page can be seen, by what the slides are shown with and how far that is. */
export function useLessonView() {
  const { state } = useStore()
  const addinIs = (...stages: AddinStatusMap[]) => state.visibleAddin && stages.includes(state.addinStatus)
  const lessonIs = (...stages: LessonAllStatus[]) =>
    state.visibleLesson && stages.includes(state.lessonStatus)

  return {
    /** For the style sheet: the page's own rules and those of its panels depend on them. */
    stateClasses: computed(() => [
      AddinStatus[state.addinStatus],
      state.visibleLesson && LessonStatus[state.lessonStatus],
      { screenshare: state.localSharing, QRFullScreen: state.QRFullScreen },
    ]),
    isInteractive: computed(() => state.lesson?.type === LessonType.INTERACTIVE),
    /** The class waits for the slides: status panel and presenter hints. */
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
    /** The place through which the add-in's slide show is seen. */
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
