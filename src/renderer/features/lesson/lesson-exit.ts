import type { AddinMessage } from '@/shared/addin-messages'
import type { Id } from '@/shared/records/id'
import { injectLocal, provideLocal } from '@vueuse/core'
import type { InjectionKey } from 'vue'

/** The ways out of the teacher's lesson page. Each runs the session's leave steps first. */
export interface LessonExit {
  /** Ends the lesson for everybody. `cause` is the add-in's message, if the add-in asked for it. */
  endLesson: (cause?: AddinMessage) => Promise<void>
  /** Goes home while the lesson runs on, by the teacher's own choice. */
  quitLesson: () => Promise<void>
  /** Goes home while the lesson runs on, and the add-in's show without the client. */
  leaveShowAlone: () => Promise<void>
  /** Leaves the lesson, which runs on. The caller opens the next page. */
  leaveLesson: () => Promise<unknown>
  /** Goes home because this client can't present the lesson. */
  exitToIndex: () => Promise<void>
  /** Switches to the student view; `agreed` if the teacher wanted it, and then the colleague who is to present. */
  becomeStudent: (agreed?: boolean, successor?: Id) => Promise<void>
}

const key: InjectionKey<LessonExit> = Symbol('lesson exit')

export const provideLessonExit = (exit: LessonExit) => provideLocal(key, exit)

export function useLessonExit(): LessonExit {
  const exit = injectLocal(key)
  if (!exit) throw new Error("useLessonExit() works only inside the teacher's lesson page.")
  return exit
}
