/*
 * Pins down both escapes; the emoji becomes two, because the pattern matches single UTF-16 units.
 */
import { expect, it } from 'vitest'
import { chineseToUnicode, convertStringToUnicode } from './script-text'

it('escapes every character for a script, or the Chinese ones only', () => {
  expect(convertStringToUnicode('Ab😀\n')).toBe('\\u0041\\u0062\\ud83d\\ude00\\u000a')
  expect(convertStringToUnicode()).toBe('')
  expect(chineseToUnicode('Ab 中"文')).toBe('Ab \\u4e2d"\\u6587')
})
