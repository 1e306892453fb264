/*
 * Checks both toggles with tables, always with 1 as the main class. A row gives the chosen ids,
 * what is toggled, the ids expected afterwards and the notice.
 */
import { expect, it } from 'vitest'
import { toggleClassroom, toggleCourse } from './clone-choice'

const full = 'index.clonemaxnum'
const isMain = 'index.selectcurclassroom'

it.each([
  ['chooses a class', [2], 3, [2, 3], undefined],
  ['drops a chosen one, whose id was stored as text', ['2', '3'], 2, ['3'], undefined],
  ['refuses the main class', [2], 1, [2], isMain],
  ['refuses a sixth one', [2, 3, 4, 5, 6], 7, [2, 3, 4, 5, 6], full],
])('%s', (_name, chosen, id, expected, notice) => {
  // `toEqual` ignores undefined properties, so a result without `notice` matches these rows.
  expect(toggleClassroom(chosen, id, 1)).toEqual({ chosen: expected, notice })
})

// In the second row three are chosen, which leaves 5 - 3 = 2 places: 2 and 4 get them, and 5 is
// left out.
it.each([
  ['chooses all but the main class', [], [1, 2, 3], [2, 3], undefined],
  ['fills the places that are left, in their order', [8, 3, 9], [2, 3, 4, 5], [8, 3, 9, 2, 4], full],
  ['says so when there is no place', [4, 5, 6, 7, 8], [2, 3], [4, 5, 6, 7, 8], full],
  ['drops all when all are chosen', [2, 9, 3], [1, 2, 3], [9], undefined],
  ['refuses a course that has only the main class', [9], [1], [9], isMain],
])("a course's box %s", (_name, chosen, classrooms, expected, notice) => {
  expect(toggleCourse(chosen, classrooms, 1)).toEqual({ chosen: expected, notice })
})
