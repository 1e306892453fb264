import type { Person } from '../people/person'
import { wishesComeTrue } from '../people/wishes'
import type { Area } from '../story/area'
import type { Lesson } from '../story/lesson'
import { asker } from './colleague'
import { documentActions } from './shown/documents'
import { powerPointActions, runningShows } from './shown/power-point'
import {
  classSees,
  fullSlide,
  isAtBoard,
  lessonPage,
  places,
  slideShown,
  titleShown,
  wishes,
} from './shown/seen'

/** On a shared computer the teacher first says who is teaching, before the show is joined to the lesson. */
const isAskedWhoTeaches = (teacher: Person) => Boolean(teacher.find('.shareddesktop'))

/** The teacher's last wish, unless something has come between, or a roll call covers it. */
function wish(lesson: Lesson) {
  const { wanted } = wishes(lesson)
  const { line, powerPoint } = lesson.teacher.computer
  // A question that is sent ends the opening of a document.
  const sent = [...lesson.world.school.code.problems.sentProblemsOf(lesson.record).values()]
  if (sent.some(({ dt }) => dt > (wanted?.since ?? 0))) return undefined
  const isUndisturbed =
    wanted &&
    lesson.teacher.route === '/teacher' &&
    !lesson.teacher.find('.rollcall') &&
    !isAskedWhoTeaches(lesson.teacher) &&
    !asker(lesson.teacher) &&
    wanted.lessonPage === lessonPage(lesson.teacher) &&
    line.since < wanted.since &&
    // A show from before a crash is joined to the lesson as soon as PowerPoint answers.
    (powerPoint?.busyUntil ?? 0) < wanted.since &&
    // PowerPoint has told why there is no show.
    (powerPoint?.failedAt ?? 0) < wanted.since
  return isUndisturbed ? wanted : undefined
}

/** What is on the projector and on the students' screens. */
export const shown: Area = {
  actions: [...documentActions, ...powerPointActions],
  rules: [
    wishesComeTrue,
    {
      says: 'A show in PowerPoint is joined to the lesson, whichever began first',
      broken: ({ teacher }) =>
        teacher.route === '/teacher' &&
        !isAskedWhoTeaches(teacher) &&
        // A second one that has only begun may stay below our own document.
        !fullSlide(teacher) &&
        teacher.computer.powerPoint?.addin.state.show?.stage === 'begun' &&
        'the lesson does not know of it',
    },
    {
      says: 'The class is shown the slide that is on the projector',
      broken(lesson) {
        // The class waits while a colleague's request for the lesson is open.
        if (!lesson.teacher.isTeaching || asker(lesson.teacher)) return undefined
        if (isAtBoard(lesson)) return undefined
        const seen = classSees(lesson)
        const shows = runningShows(lesson.teacher)
        const ours = fullSlide(lesson.teacher)
        // With several, it depends on which was started or turned last.
        if (shows.length + Number(Boolean(ours)) !== 1) return undefined
        const [show] = shows
        // Black, after the last slide. The class keeps the one on which the teacher stayed.
        if (show?.show?.isBlack) return undefined
        // From before a restart, and below another that has ended. PowerPoint tells of it once it is turned.
        const wanted = show && wishes(lesson).all.get(show.title)
        if (!seen && wanted && wanted.lessonPage !== lessonPage(lesson.teacher)) return undefined
        const slide = ours ?? show!.slide
        return slide !== seen?.slide && `${slide} is on the projector, ${seen?.slide} is shown to the class`
      },
    },
    {
      says: 'What the teacher wanted last is shown',
      broken(lesson) {
        const wanted = wish(lesson)
        const title = titleShown(lesson)
        return wanted && title !== wanted.title && `${wanted.title} was wanted, ${title} is shown`
      },
    },
    {
      says: 'A document comes back where it was',
      broken(lesson) {
        const wanted = wish(lesson)
        const slide = slideShown(lesson.teacher)
        const left = wanted && places(lesson).get(wanted.title)
        return (
          Boolean(left && slide && slide !== left) &&
          `${wanted!.title} was left on ${left}, and is on ${slide}`
        )
      },
    },
    {
      says: 'The question to send belongs to the slide that is shown',
      broken(lesson) {
        const { teacher, world, record } = lesson
        const sid = world.school.code.show.showOf(record).current?.sid
        if (!teacher.control('发送题目') || sid === undefined) return undefined
        const problem = world.school.code.presentations.findSlide(record, sid)?.slide.problem
        return !problem && `the slide ${sid} has none`
      },
    },
  ],
}
