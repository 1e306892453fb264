/*
 * Runs the phone and e-mail checks over tables of accepted and rejected texts, one test for each
 * row.
 */
import { expect, it } from 'vitest'
import { isEmailAddress, isPhoneNumber } from './account-rules'

it.each([
  ['13800000001', true],
  ['19900000001', true],
  ['12800000001', false],
  ['23800000001', false],
  ['1380000000', false],
  ['138000000011', false],
  [' 13800000001', false],
])('phone number "%s": %s', (text, expected) => {
  expect(isPhoneNumber(text)).toBe(expected)
})

// The 5000 letters with nothing after the @ must fail fast: a pattern that backtracks
// exponentially would hang here.
it.each([
  ['lin@yunling.test', true],
  ['lin.xiao-yan_1@mail.yun-ling.edu.cn', true],
  ['lin..yan@yunling.test', false],
  ['.lin@yunling.test', false],
  ['lin@yunling', false],
  ['lin@yunling.school', false],
  ['lin@yunling.t', false],
  [`${'a'.repeat(5000)}@`, false],
])('e-mail address "%.40s": %s', (text, expected) => {
  expect(isEmailAddress(text)).toBe(expected)
})
