import fc from 'fast-check'
import type { Person } from '../../people/person'
import { action, type Action } from '../../story/area'
import { want } from './documents'
import { wishes } from './seen'

const program = ({ computer }: Person) => (computer.isAsleep ? undefined : computer.powerPoint?.addin)

/** The presentations that PowerPoint shows, with their numbers. The class follows the one that was turned last. */
export const runningShows = (teacher: Person) =>
  (program(teacher)?.state.presentations ?? []).flatMap((one, n) =>
    one.show?.stage === 'running' ? { ...one, number: n + 1 } : [],
  )

/** The waiting room of a show that has begun covers the others. */
const isCovered = (teacher: Person) =>
  program(teacher)?.state.presentations!.some(({ show }) => show && show.stage !== 'running')

/** The one in front. */
const topShow = (teacher: Person) => {
  const shows = isCovered(teacher) ? [] : runningShows(teacher)
  return shows.find(({ title }) => title === program(teacher)!.state.title) ?? shows[0]
}

export const powerPointActions: Action[] = [
  action({
    says: 'the teacher opens PowerPoint',
    weight: 10,
    can: ({ teacher: { computer } }) => !computer.isAsleep && computer.hasAddin && !computer.powerPoint,
    does: ({ teacher }) => teacher.computer.openPowerPoint(),
  }),
  action({
    says: presentation => `the teacher presses F5 in the presentation ${presentation}`,
    choice: fc.constantFrom(1, 1, 2, 3),
    weight: 15,
    can: ({ teacher }, presentation) => {
      const { presentations = [] } = program(teacher)?.state ?? {}
      const isOpen = presentations.length > 0 && presentation <= presentations.length + 1
      return isOpen && !isCovered(teacher) && !presentations[presentation - 1]?.show
    },
    does(lesson, presentation) {
      void program(lesson.teacher)!.press('start-show', { presentation })
      want(lesson, program(lesson.teacher)!.state.title)
    },
  }),
  action({
    says: 'the teacher starts the lesson in PowerPoint',
    weight: 15,
    can: ({ teacher }) => program(teacher) && !program(teacher)!.state.show && !isCovered(teacher),
    does(lesson) {
      void program(lesson.teacher)!.press('start-lesson', {})
      want(lesson, program(lesson.teacher)!.state.title)
    },
  }),
  action({
    says: ([button, times]) => `the teacher presses “${button}” in PowerPoint ${times} times`,
    choice: fc.tuple(
      fc.constantFrom('next' as const, 'next' as const, 'prev' as const),
      fc.integer({ min: 1, max: 6 }),
    ),
    weight: 80,
    can: ({ teacher }) => topShow(teacher),
    async does(lesson, [button, times]) {
      const { number, title } = topShow(lesson.teacher)!
      const { wanted } = wishes(lesson)
      // A document that is still opening stays the last wish.
      if (!wanted || runningShows(lesson.teacher).some(show => show.title === wanted.title))
        want(lesson, title)
      for (let n = 0; n < times; n++) {
        void program(lesson.teacher)?.press(button, { presentation: number })
        await lesson.world.pass(700)
      }
      // The step after the black page ends the show.
      if (
        wishes(lesson).wanted?.title === title &&
        !runningShows(lesson.teacher).some(show => show.number === number)
      )
        wishes(lesson).wanted = undefined
    },
  }),
  action({
    says: 'the teacher ends the show in PowerPoint',
    weight: 10,
    can: ({ teacher }) => topShow(teacher),
    does(lesson) {
      void program(lesson.teacher)!.press('end-show', { presentation: topShow(lesson.teacher)!.number })
      wishes(lesson).wanted = undefined
    },
  }),
]
