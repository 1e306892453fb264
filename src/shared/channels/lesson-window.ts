import type { LessonType } from '../constants'
import type { ProcessMessage } from '../process-messages'
import type { Id } from '../records/id'

/** The main window before, during and after a lesson. Of the channels that show it, only "show-main-win" takes the focus. */
export interface Channels {
  sends: {
    'teacher-preload': void
    'open-login': void
    'open-lesson': LessonContext | undefined
    'closed-open-lesson': LessonContext
    'closed-login-win': void
    'index-start-course': LessonContext | undefined
    'index-join-course': LessonContext
    'teacher-end-lesson': void
    /** The lesson that was followed as a student has ended. */
    'lesson-ended': void
    /** Whether answers of the student wait to be sent. The window then closes only after "check-close". */
    'answers-unsent': boolean
    /** A lesson's page has opened, perhaps in a window that was closed meanwhile. Then `in-background` tells it. */
    'lesson-page-opened': void
    /** Answers `in-background`, once the service knows. */
    'on-air-ended': void
    'teacher-quit-lesson': { minimize?: boolean } | undefined
    'close-all-window': void
    'hide-main-window': void
    'show-main-window': void
    'show-main-win': void
    'show-inactive-main-win': void
    'teacher-main-show': void
    'mac-main-show': void
    'mac-show-finished': { minimize?: boolean } | undefined
    /** Opens a presentation file in its default program. */
    'teacher-open-ppt': { name: string; path: string }
    /** Takes Escape from whatever has the focus, as "endshow". */
    'fullscreen-register-esc': void
    'fullscreen-unregister-esc': void
    /** An input method or a file dialog needs the key, or no longer. */
    'uses-escape': boolean
    /** Origin of the display on which the add-in shows its slides. */
    'move-external-screen': { left: number; top: number }
    'send-msg-to-main': ProcessMessage<'main'>
  }
  calls: {
    'teacher-lesson-fullscreen': () => true
    'teacher-lesson-exitscreen': () => true
  }
  notices: {
    /** The installed add-in is too old to show presentations. */
    'addin-not-support': void
    /** A display was disconnected while a cloud presentation was in full screen. */
    'control-endshow-wps': void
    /** The main window was minimised or put into the background, or is back. */
    'main-minimized': boolean
    /** Whether one of our windows has the focus, and not another program. */
    'client-focus': boolean
    /** True when the main window is about to close or to look closed: ends whatever is sent, and every test of a device. */
    'in-background': boolean
    /** Escape was pressed elsewhere: closes what lies on top of the slide show, or else ends that. */
    endshow: void
    /** From another window's page. */
    'message-from-process': ProcessMessage
  }
}

/** The lesson for the main window to show; the sender fills in what it knows. */
export interface LessonContext {
  lessonId?: Id
  classroomId?: Id
  courseId?: Id
  wakelesson?: boolean
  type?: LessonType
  source?: number
  from?: string
}
