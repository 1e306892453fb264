/*
 * Compares script and JSON text as strings, without running AppleScript; `String.raw` keeps each
 * backslash as it stands in the result.
 */
import { expect, it } from 'vitest'
import { macroCall } from './apple-script'
import { escapedProblem, escapedUser } from './escaped-json'

it('writes parameters as literals, and no value that would be read as code', () => {
  expect(macroCall('SetRemark', [true, 'a "b" \\ c\n林🎻'])).toBe(
    String.raw`run VB macro macro name "SetRemark" list of parameters {true, "a \"b\" \\ c\n林🎻"}`,
  )
  expect([macroCall('AddBlank'), macroCall('UpdateUser', [])]).toEqual([
    'run VB macro macro name "AddBlank"',
    'run VB macro macro name "UpdateUser" list of parameters {}',
  ])
  expect(() => macroCall('SetScore', [NaN])).toThrow()
})

it('escapes a name and a problem’s texts, wherever else the same text occurs', () => {
  // Only the name's text is swapped for a mark and put back escaped, so the number 7 stays.
  expect(escapedUser('{"id":7,"name":"7"}')).toBe(String.raw`{"id":7,"name":"\u0037"}`)
  const problem = { remark: '林"\\u', title: '林', blanks: JSON.stringify([{ Answers: ['a', '林'] }]) }
  const text = escapedProblem(JSON.stringify(problem))
  expect(text).toContain('"title":"林"')
  // The one match is the title; remark and blanks are escaped whole, answers included.
  expect(text.match(/林/g)).toHaveLength(1)
  expect(JSON.parse(text)).toEqual(problem)
})
