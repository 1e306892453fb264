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
  for (const text of ['a', 'ab', 'abc']) powerPointScript.macro('SetRemark', [text])
  powerPointScript.macro('SetScore', [2])
  await nextTurn()
  expect(macros()).toEqual(['SetRemark "a"', 'SetScore 2'])
  started[0]!.fail()
  await nextTurn()
  expect(macros().slice(2)).toEqual(['SetRemark "ab"'])
  started[2]!.end()
  await nextTurn()
  expect(macros().slice(3)).toEqual(['SetRemark "abc"'])
})
