/*
 * Joins broadcasts, devices, recordings and the unseen part into one area, and adds the rules that
 * concern them together. The actions leave notes in a memory kept for the lesson: what the teacher
 * wants, who started it and what went wrong. The rules compare those notes with what the service
 * runs and with what teacher and students see on their screens.
 */
import type { Area } from '../story/area'
import { broadcasts } from './on-air/broadcasts'
import { devices } from './on-air/devices'
import { recording } from './on-air/recording'
import { unseen } from './on-air/unseen'
import { isStartCutOff, memories, runningIn, seenBy, shownTo } from './on-air/seen'

/** Lives, meetings and recordings, with what is captured for them. */
export const onAir: Area = {
  actions: [...broadcasts, ...devices.actions, ...recording.actions, ...unseen.actions],
  rules: [
    {
      says: 'What the teacher starts or ends does start or end',
      // The actions that wait for a start or an end leave their complaint here, so the rule only
      // has to pass it on.
      broken: lesson => memories(lesson).disappointment,
    },
    {
      says: 'Teacher, service and class agree on what is on air',
      broken(lesson) {
        const { teacher, students, world, record } = lesson
        const { startedBy } = memories(lesson)
        const running = runningIn(lesson)
        // Undefined if the teacher is shut out, which skips both checks of her view. The students
        // are compared with the service all the same.
        const shown = teacher.isShutOut ? undefined : shownTo(teacher)
        if (shown && shown !== running) return `the teacher sees ${shown}, the service has ${running}`
        // Without her page a live has ended, and nobody could tell the service. A colleague who takes over can.
        const live = world.school.code.lives.runningLive(record)
        // Applies only to the teacher who started the live herself, and not while her start counts
        // as cut off.
        if (shown && live && !live.stream.push && startedBy === teacher && !isStartCutOff(lesson))
          return 'nothing reaches the service'
        // A student whose screen tells nothing is taken to agree, so only a view that contradicts
        // the service is reported.
        const wrong = students.find(student => (seenBy(student) ?? running) !== running)
        return wrong && `${running} is on air, ${wrong.name} sees: ${wrong.sees}`
      },
    },
    {
      says: 'Nothing is on air that the teacher does not want',
      broken(lesson) {
        // No wish stands for wanting nothing. If a live is shown after she has ended it, "live"
        // differs from "nothing" and the rule is broken.
        const { wanted = 'nothing' } = memories(lesson)
        const shown = shownTo(lesson.teacher) ?? 'nothing'
        const isWrong = shown !== 'nothing' && shown !== wanted && !isStartCutOff(lesson)
        return isWrong && `${shown} is on air, she wants ${wanted}`
      },
    },
    ...devices.rules,
    ...recording.rules,
    ...unseen.rules,
  ],
}
