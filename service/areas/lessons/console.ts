/*
 * Lists the lessons of a world, ended ones included, as plain summaries that combine each stored
 * lesson with the people now connected to its sockets.
 */
import type { Call } from '../../core/router'

export const lessonConsoleState = ({ world, sockets }: Call) => ({
  lessons: [...world.lessons.values()].map(lesson => ({
    id: lesson.id,
    title: lesson.title,
    classroom: world.classrooms.get(lesson.classroomId)!.name,
    inviteCode: lesson.inviteCode,
    startedAt: lesson.startedAt,
    endedAt: lesson.endedAt ?? null,
    announced: lesson.announcedBy !== 0,
    checkins: lesson.checkins.size,
    connected: sockets.in(lesson.id).map(({ person, role }) => ({ name: person?.name, role })),
  })),
})
