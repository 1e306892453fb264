/*
 * Checks where a name is cut at a width of 60, with and without the character that crosses it.
 */
import { expect, it } from 'vitest'
import { limitName } from './limit-name'

// The 31st sign brings the width to 62 and stays. The pictogram does the same from 60, whole,
// because the loop goes by code points.
it.each([
  ['40 Chinese signs', '数'.repeat(40), '数'.repeat(31)],
  ['70 letters', 'x'.repeat(70), 'x'.repeat(61)],
  ['30 Chinese signs and letters', `${'数'.repeat(30)}abc`, `${'数'.repeat(30)}a`],
  [
    'a pictogram at the limit, which is no half one afterwards',
    `${'x'.repeat(60)}🎓🎓`,
    `${'x'.repeat(60)}🎓`,
  ],
  ['a short name', '高等数学', '高等数学'],
])('limits %s', (_name, typed, kept) => {
  expect(limitName(typed)).toBe(kept)
})

// 29 signs make 58, `a` 59 and `b` 60, so `c` is the first to go.
it.each([
  ['40 Chinese signs', '数'.repeat(40), '数'.repeat(30)],
  ['70 letters', 'x'.repeat(70), 'x'.repeat(60)],
  ['29 Chinese signs and three letters', `${'数'.repeat(29)}abc`, `${'数'.repeat(29)}ab`],
])('limits %s strictly', (_name, typed, kept) => {
  expect(limitName(typed, true)).toBe(kept)
})
