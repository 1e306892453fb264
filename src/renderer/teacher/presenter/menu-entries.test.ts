/*
 * Checks which problem commands buildEntries puts before the plain entries in each state of the
 * slide's problem.
 */
import { expect, it } from 'vitest'
import { buildEntries } from './menu-entries'

it.each([
  { problem: undefined, isSent: false, first: [] },
  { problem: {}, isSent: false, first: ['sendproblem'] },
  { problem: {}, isSent: true, first: ['problemdetail', 'endanswer'] },
  { problem: { isLimit: true }, isSent: true, first: ['problemdetail', 'delay', 'endanswer'] },
  { problem: { isLimit: true, isFinished: true }, isSent: true, first: ['problemdetail', 'delay'] },
])('offers $first for the problem $problem (sent: $isSent)', ({ first, ...situation }) => {
  const entries = buildEntries({ ...situation, danmuStatus: false })
  // Cuts the eight plain entries off the end, so an empty rest means no problem command.
  expect(entries.slice(0, -8).map(({ code }) => code)).toEqual(first)
})
