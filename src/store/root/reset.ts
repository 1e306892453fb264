/*
 * Takes the root state back to its starting values between lessons. `reset` alone serves for
 * leaving a lesson that may be entered again: it files the lesson's material in `leftLessons`,
 * where `setLesson` finds it by id. For a lesson that has ended, `resetEndLesson` runs before it.
 */
import { sameId } from '@/shared/records/id'
import { rootState, type RootState } from './state'

/** What belongs to one lesson. Everything else outlives it: who is signed in, settings, the add-in's link. */
// prettier-ignore
const lessonKeys = [
  'lesson', 'lessonStatus', 'teacher', 'classroom', 'university', 'fullscreen', 'mainIsFull',
  'visibleLesson', 'visibleEndLesson', 'qrcode', 'visibleQR', 'QRFullScreen', 'closeUpdater',
  'message', 'routerInfo', 'deepLinks', 'scene', 'menuVisible', 'menuIndex', 'visiblePresenter',
  'focusOrder', 'activated', 'isSmallWindow', 'slide', 'slideIndex', 'exePresentation', 'presentationMap',
  'collection', 'collectionMap', 'lessonCollectionMap', 'visibleCollection', 'pdfURL', 'visibleWPS',
  'freeExercise',
  'presentationTag', 'visibleAddin', 'currentProblemInfo', 'presentationProblemsStatus',
  'quizStatusMap', 'subjectiveAnswerType', 'danmuStatus', 'danmus', 'danmuWindowStatus',
  'rollDanmu', 'unread', 'postList', 'emoji', 'emojis', 'members', 'absence', 'signinList', 'visibleMembers',
  'visibleRollcall', 'rollcallSelected', 'isSmallRollcall', 'meeting', 'meetingLayout', 'local',
  'localSharing', 'speakers', 'activeSpeakers', 'isLocalJoin', 'isBanned', 'enableTXMeet',
  'invitationLink', 'enablePushUrlLive', 'boardFull', 'lineWidth', 'eraseWidth', 'fillStyle',
  'paintSettings', 'paintData', 'paintEventMsg', 'laster', 'visibleScreenshot', 'exerciseLib',
  'isEnd', 'hasRecordingStopped',
] as const satisfies (keyof RootState)[]

export const resetMutations = {
  /** Clears the lesson. */
  reset(state: RootState) {
    // Built anew for each call, because mutations such as `addMember` change the lists in place
    // and a shared copy would carry old entries into the next lesson.
    const fresh = rootState()
    if (state.lesson) {
      const { lessonId, records, decks, documents, shows, openProblems } = state.lesson
      const others = state.leftLessons.filter(other => !sameId(other.lessonId, lessonId))
      const left = { lessonId, records, decks, documents, shows, openProblems }
      // The lesson just left goes to the front and its older entry is dropped, so an id appears
      // once. With five filed, leaving a sixth drops the oldest. This has to happen before the
      // loop below, which sets `lesson` to null.
      state.leftLessons = [left, ...others].slice(0, 5)
    }
    const restore = <K extends keyof RootState>(key: K) => (state[key] = fresh[key])
    lessonKeys.forEach(restore)
    // Null here and false below differ from the initial values in `rootState()`, so neither key
    // can be in `lessonKeys`.
    state.shareInfo = null
    state.anonymous = false
    state.lessonTitleInfo = { ...state.lessonTitleInfo, ...fresh.lessonTitleInfo }
  },
  /** A lesson has ended: clears what its pages shared with the class. `reset` follows. */
  resetEndLesson(state: RootState) {
    // With no lesson left, the `reset` that follows files nothing. The three lists below are not
    // in `lessonKeys`, so they survive a lesson that is merely left.
    state.lesson = null
    state.postShareList = []
    state.analysisShareList = []
    state.boards = []
    state.enableTXMeet = false
    state.enablePushUrlLive = false
  },
}
