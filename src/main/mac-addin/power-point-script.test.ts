import { setImmediate as nextTurn } from 'node:timers/promises'
import { expect, it, vi } from 'vitest'
import { powerPointScript } from './power-point-script'

const started = vi.hoisted((): { macro: string; end: () => void; fail: () => void }[] => [])
vi.mock('../platform/run', () => ({
  run: (_program: string, _option: string, script: string) =>
    new Promise((resolve, reject) => {
      const macro = /macro name "(\w+)"(?: list of parameters \{(.*)\})?/.exec(script)!.slice(1).join(' ')
      started.push({ macro, end: () => resolve(''), fail: () => reject(new Error('refused')) })
    }),
}))

it('lets a later call of a macro wait for the earlier ones, also if they fail, but not for other macros', async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  const macros = () => started.map(({ macro }) => macro)
  for (const cards of ['first', 'second', 'third']) powerPointScript.macro('InsertCards', [cards])
  powerPointScript.macro('SetScore', [2])
  await nextTurn()
  expect(macros()).toEqual(['InsertCards "first"', 'SetScore 2'])
  started[0]!.fail()
  await nextTurn()
  expect(macros().slice(2)).toEqual(['InsertCards "second"'])
  started[2]!.end()
  await nextTurn()
  expect(macros().slice(3)).toEqual(['InsertCards "third"'])
})

it('skips a remark that is out of date, and saves the problem after the one that runs', async () => {
  started.length = 0
  powerPointScript.macro('SetRemark', ['a'])
  await nextTurn()
  for (const text of ['ab', 'abc']) powerPointScript.macro('SetRemark', [text])
  powerPointScript.macro('SetProblem', ['saved'])
  started[0]!.end()
  await nextTurn()
  expect(started.map(({ macro }) => macro)).toEqual(['SetRemark "a"', 'SetProblem "saved"'])
})
