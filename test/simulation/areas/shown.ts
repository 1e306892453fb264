import fc from 'fast-check'
import { action, type Area } from '../story/area'
import type { Lesson } from '../story/lesson'

const decks = ['机械振动与简谐运动', '机械振动（2019 年旧版）']

/** "7/12" on the slide that fills the teacher's screen. */
const shownNumber = ({ teacher }: Lesson) => /(?:^| )(\d+)\/12(?: |$)/.exec(teacher.sees)?.[1]

/** What is on the projector and on the students' screens. */
export const shown: Area = {
  actions: [
    action({
      says: deck => `the teacher opens the deck ${deck}`,
      choice: fc.constantFrom(...decks),
      weight: 3,
      can: ({ teacher }) => teacher.control('课件'),
      async does({ teacher, world }, deck) {
        teacher.press('课件')
        await world.pass(700)
        if (!teacher.control(/^课件库/)) return
        teacher.press(/^课件库/)
        await world.pass(2000)
        if (!teacher.control(deck)) return
        teacher.press(deck)
        await world.pass(300)
        if (teacher.control('确定')) teacher.press('确定')
      },
    }),
    action({
      says: 'the teacher starts the show',
      weight: 90,
      can: ({ teacher }) => teacher.control('开始上课'),
      does: ({ teacher }) => teacher.press('开始上课'),
    }),
    action({
      says: ([key, times]) => `the teacher presses ${key} ${times} times`,
      choice: fc.tuple(
        fc.constantFrom('ArrowRight', 'ArrowRight', 'ArrowLeft'),
        fc.integer({ min: 1, max: 9 }),
      ),
      weight: 30,
      can: shownNumber,
      async does({ teacher, world }, [key, times]) {
        for (let n = 0; n < times; n++) {
          teacher.key(key as 'ArrowRight')
          await world.pass(400)
        }
      },
    }),
    action({
      says: 'the teacher ends the show',
      weight: 3,
      can: shownNumber,
      does: ({ teacher }) => teacher.key('Escape'),
    }),
  ],
  rules: [
    {
      says: 'The class is shown the slide that the teacher shows',
      broken(lesson) {
        const { show } = lesson.world.school.code
        const seen = shownNumber(lesson)
        const current = show.showOf(lesson.record).settled?.si
        return (
          seen !== undefined &&
          Number(seen) !== current &&
          `${seen} on the projector, ${current} for the class`
        )
      },
    },
  ],
}
