import type { RecordingOutcome } from '../records/director'
import type { Id } from '../records/id'

/** The director window and the lesson window that it produces. */
export interface Channels {
  sends: {
    'open-director': void
    /** Maximises the director window. */
    'open-director-editor': void
    'open-director-lesson': DirectorLessonOptions
    /** Closes both windows and shows the main window. */
    'close-director': void
    /** Answers the two notices below. */
    'director-saved': boolean
    /** The lesson window's page hears commands from now on. */
    'director-lesson-ready': void
    // The station's commands, which go on to the lesson window
    'start-record-lesson': void
    'pause-record-lesson': void
    'resume-record-lesson': void
    /** Answered on "save-location-success". */
    'save-location': void
    /** Answered by the notice of the same name. */
    'check-external-display': void
    'director-toggle-fullscreen': void
  }
  calls: {
    /** Ends the recording, and answers when the lesson window has handed over its last piece. */
    'end-record-lesson': () => RecordingOutcome
    /** The lesson window's id for screen capture; null without that window. */
    GET_LESSON_WIN_SOURCE_ID: () => string | null
  }
  notices: {
    /** The user wants to close the window of the director or of a student. The page decides. */
    'check-close': void
    /** The client is quitting. Answered on "director-saved". */
    'director-save-before-quit': void
    /** The same, but the page stays as it is, and tells the user what it could not save. */
    'director-save-before-sign-out': void
    /** The chosen folder; empty if the user cancelled. */
    'save-location-success': string
    'check-external-display': boolean
    /** The lesson window has entered or left full screen. */
    'director-fullscreen-changed': boolean
    'start-record-lesson': void
    'pause-record-lesson': void
    'resume-record-lesson': void
    'end-record-lesson': void
  }
}

export interface DirectorLessonOptions {
  /** The scheme's `liveCasterId`. */
  programId: number
  lessonId: Id
  /** Use an external display for the lesson window, if there is one. */
  externalDisplay: boolean
}
