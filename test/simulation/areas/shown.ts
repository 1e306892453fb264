import fc from 'fast-check'
import type { Person } from '../people/person'
import { action, type Area } from '../story/area'

const decks = [
  { title: '机械振动与简谐运动' },
  { title: '唐诗赏析：登鹳雀楼', folder: '语文' },
  { title: 'The Water Cycle', folder: 'Earth Science' },
]

/** The number on the deck's slide that fills the screen. */
const deckSlide = (teacher: Person) =>
  Number(teacher.find('.page-number')?.textContent?.split('/')[0]) || undefined

/** The presentation program, while it shows something to the class. */
function runningShow({ computer }: Person) {
  const state = computer.isAsleep ? undefined : computer.powerPoint?.addin.state
  return state?.show?.stage === 'running' ? state : undefined
}

/** What is on the projector and on the students' screens. */
export const shown: Area = {
  actions: [
    action({
      says: ({ title }) => `the teacher opens the deck “${title}”`,
      choice: fc.constantFrom(...decks),
      weight: 15,
      can: ({ teacher }) => teacher.control('课件'),
      async does({ teacher, world }, { title, folder }) {
        if (!(await teacher.pressInTurn('课件', /^课件库/))) return
        const opened = folder && teacher.control(folder)
        if (opened) {
          teacher.doubleClick(opened)
          await world.pass(1500)
        }
        await teacher.pressInTurn(title, '确定')
      },
    }),
    action({
      says: 'the teacher starts the show',
      weight: 100,
      can: ({ teacher }) => teacher.control('开始上课'),
      does: ({ teacher }) => teacher.press('开始上课'),
    }),
    action({
      says: ([key, times]) => `the teacher presses ${key} ${times} times`,
      choice: fc.tuple(
        fc.constantFrom('ArrowRight' as const, 'ArrowRight' as const, 'ArrowLeft' as const),
        fc.integer({ min: 1, max: 9 }),
      ),
      weight: 80,
      can: ({ teacher }) => deckSlide(teacher),
      async does({ teacher, world }, [key, times]) {
        for (let n = 0; n < times; n++) {
          teacher.key(key)
          await world.pass(400)
        }
      },
    }),
    action({
      says: 'the teacher presses Escape',
      weight: 10,
      can: ({ teacher }) => deckSlide(teacher),
      does: ({ teacher }) => teacher.key('Escape'),
    }),
    action({
      says: 'the teacher opens PowerPoint',
      weight: 10,
      can: ({ teacher: { computer } }) => !computer.isAsleep && !computer.powerPoint,
      does: ({ teacher }) => teacher.computer.openPowerPoint(),
    }),
    action({
      says: 'the teacher presses F5 in PowerPoint',
      weight: 15,
      can: ({ teacher: { computer } }) =>
        !computer.isAsleep && computer.powerPoint && !computer.powerPoint.addin.state.show,
      does: ({ teacher }) => void teacher.computer.powerPoint!.addin.press('start-show', {}),
    }),
    action({
      says: 'the teacher starts the lesson in PowerPoint',
      weight: 15,
      can: ({ teacher: { computer } }) =>
        !computer.isAsleep && computer.powerPoint && !computer.powerPoint.addin.state.show,
      does: ({ teacher }) => void teacher.computer.powerPoint!.addin.press('start-lesson', {}),
    }),
    action({
      says: ([button, times]) => `the teacher presses “${button}” in PowerPoint ${times} times`,
      choice: fc.tuple(
        fc.constantFrom('next' as const, 'next' as const, 'prev' as const),
        fc.integer({ min: 1, max: 6 }),
      ),
      weight: 80,
      can: ({ teacher }) => runningShow(teacher),
      async does({ teacher, world }, [button, times]) {
        for (let n = 0; n < times; n++) {
          void teacher.computer.powerPoint?.addin.press(button, {})
          await world.pass(700)
        }
      },
    }),
    action({
      says: 'the teacher ends the show in PowerPoint',
      weight: 10,
      can: ({ teacher }) => runningShow(teacher),
      does: ({ teacher }) => void teacher.computer.powerPoint!.addin.press('end-show', {}),
    }),
  ],
  rules: [
    {
      says: 'A show in PowerPoint is joined to the lesson, whichever began first',
      broken: ({ teacher }) =>
        teacher.route === '/teacher' &&
        teacher.computer.powerPoint?.addin.state.show?.stage === 'begun' &&
        'the lesson does not know of it',
    },
    {
      says: 'The class is shown the slide that is on the projector',
      broken({ teacher, world, record }) {
        const { settled } = world.school.code.show.showOf(record)
        const inPowerPoint = runningShow(teacher)
        const ours = deckSlide(teacher)
        // Black, after the last slide. The class keeps the one on which the teacher stayed.
        if (inPowerPoint?.show?.isBlack) return undefined
        // With both, it depends on which was started or turned last.
        if (Boolean(inPowerPoint) === Boolean(ours)) return undefined
        const seen = ours ?? inPowerPoint!.slide
        return seen !== settled?.si && `${seen} is on the projector, ${settled?.si} is shown to the class`
      },
    },
  ],
}
