/** The records that travel to the add-in as JSON text inside a message. */
import type { Id } from './records/id'
import type { User } from './records/user'

/** The user, with the session that the add-in needs for its own requests. */
export const userText = (user: Readonly<User>, sid: string): string =>
  JSON.stringify({ ...user, ...(sid && { cookie: `sid=${sid}` }) })

export const lessonText = (lesson: { lessonId: Id; classroomId?: Id }, token: string): string =>
  JSON.stringify({ id: lesson.lessonId, token, classroomId: lesson.classroomId ?? '' })
