import { expect, it } from 'vitest'
import { readLessonLink } from './lesson-link'

it.each([
  ['lumora://join?env=0&code=AB12C', { env: 0, code: 'AB12C' }],
  ['lumora://?code=ab12c&env=5', { env: 5, code: 'ab12c' }],
  ['lumora://join?env=17&code=AB12C', undefined],
  ['lumora://join?env=&code=AB12C', undefined],
  ['lumora://join?env=0&code=AB12', undefined],
  ['lumora://join?env=0&code=AB12CD', undefined],
  ['lumora://join?env=0&code=AB1-C', undefined],
  ['lumora://join', undefined],
  [null, undefined],
])('reads %s', (link, expected) => {
  expect(readLessonLink(link)).toEqual(expected)
})
