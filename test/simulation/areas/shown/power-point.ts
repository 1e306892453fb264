import fc from 'fast-check'
import type { Person } from '../../people/person'
import { action, type Action } from '../../story/area'
import type { Lesson } from '../../story/lesson'
import { want } from './documents'
import { titleShown, wishes } from './seen'

/** PowerPoint, while the teacher can use it. */
export const program = ({ computer: { isAsleep, powerPoint } }: Person) =>
  isAsleep || powerPoint?.isBusy ? undefined : powerPoint?.addin

/** With their numbers. On macOS only the one in front can have a show. */
function presentationsOf(teacher: Person) {
  const state = program(teacher)?.state
  if (!state) return []
  const all = state.presentations?.map((one, n) => ({ ...one, number: n + 1 }))
  return all ?? [{ ...state, number: undefined }]
}

/** The waiting room of a show that has begun covers the others. */
const isCovered = (teacher: Person) =>
  presentationsOf(teacher).some(({ show }) => show && show.stage !== 'running')

/** Those on the projector. The class follows the one that was turned last. */
export const runningShows = (teacher: Person) =>
  isCovered(teacher) ? [] : presentationsOf(teacher).filter(({ show }) => show?.stage === 'running')

/** The one in front. */
const topShow = (teacher: Person) => {
  const shows = runningShows(teacher)
  return shows.find(({ title }) => title === program(teacher)!.state.title) ?? shows[0]
}

/** PowerPoint with a running show, unless it doesn't start. */
export async function openShow(lesson: Lesson) {
  const { teacher, world } = lesson
  // One that already runs in front calls off no file that still opens. Otherwise the presentation in front gets a show.
  if (program(teacher)?.state.show?.stage !== 'running') wishes(lesson).wanted = undefined
  const { addin } = await teacher.computer.openPowerPoint()
  if (!addin.state.show) {
    void addin.press('start-lesson', {})
    await world.pass(5000)
  }
  if (teacher.control('开始上课')) teacher.press('开始上课')
  await world.pass(3000)
  // Something else may need an answer first.
  return addin.state.show?.stage === 'running' ? addin : undefined
}

/** Turns PowerPoint's show to a slide. It begins if there is none. */
export async function turnShowTo(lesson: Lesson, slide: number): Promise<void> {
  const { wanted } = wishes(lesson)
  // Nor does turning it.
  const staysOpening =
    runningShows(lesson.teacher).length > 0 && wanted && wanted.title !== titleShown(lesson)
  const addin = await openShow(lesson)
  if (!addin) return
  void addin.press('go-to', { to: slide })
  if (!staysOpening) want(lesson, addin.state.title)
}

export const powerPointActions: Action[] = [
  action({
    says: 'the teacher opens PowerPoint',
    weight: 10,
    can: ({ teacher: { computer } }) => !computer.isAsleep && !computer.powerPoint,
    does: ({ teacher }) => teacher.computer.openPowerPoint(),
  }),
  action({
    says: seconds => `PowerPoint shows a dialog for ${seconds} s`,
    choice: fc.integer({ min: 1, max: 30 }),
    weight: 1,
    can: ({ teacher }) => program(teacher),
    does: ({ teacher }, seconds) => teacher.computer.powerPoint!.beBusy(seconds * 1000),
  }),
  action({
    says: presentation => `the teacher presses F5 in the presentation ${presentation}`,
    choice: fc.constantFrom(1, 1, 2, 3),
    weight: 15,
    can: ({ teacher }, presentation) => {
      const all = presentationsOf(teacher)
      const hasShow = (all[presentation - 1] ?? all[0])?.show
      return all.length > 0 && presentation <= all.length + 1 && !hasShow && !isCovered(teacher)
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
      const { lessonId, title } = program(lesson.teacher)!.state
      void program(lesson.teacher)!.press('start-lesson', {})
      // If it knows of no lesson, it offers a new one. Whoever goes back to the old one has to start the show there.
      if (lesson.teacher.isTeaching && lessonId) want(lesson, title)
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
