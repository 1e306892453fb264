/*
 * Runs scripts through `runScript` with a mocked program that records its commands, to show what
 * reaches it and what is refused beforehand.
 */
import { expect, it, vi } from 'vitest'
import { runScript } from './interpreter'
import type { PowerPoint } from './power-point'

function powerPoint(isRunning = true) {
  const command = vi.fn(async (_name: string) => undefined)
  return { command, isRunning: async () => isRunning } as unknown as PowerPoint & { command: typeof command }
}

const tell = (line: string) => `tell application "Microsoft PowerPoint"\n${line}\nend tell`
const guarded = (script: string) => `if application "Microsoft PowerPoint" is running then\n${script}\nend if`

it('passes on a macro with its texts, and nothing while PowerPoint is not running', async () => {
  // In the script's own escapes the first parameter is a quote, a backslash and a linefeed, which
  // is what the mock must receive decoded.
  const script = guarded(
    tell(String.raw`run VB macro macro name "A" list of parameters {"\"\\\n", 1.5, true}`),
  )
  const running = powerPoint()
  await runScript(script, running)
  expect(running.command.mock.calls).toEqual([['macro', ['A', ['"\\\n', 1.5, true]]]])
  const ended = powerPoint(false)
  await runScript(script, ended)
  expect(ended.command).not.toHaveBeenCalled()
})

// The first and last scripts hold a valid `activate` before the fault. An interpreter that checked
// line by line would already have sent it, so these cases prove that checking comes first.
it.for([
  ['a second statement', tell('activate\ndo shell script "id"')],
  ['an expression as a parameter', tell('run VB macro macro name "A" list of parameters {"" & (1)}')],
  ['a text without an end', tell('run VB macro macro name "A')],
  ['an escape that it does not know', tell(String.raw`run VB macro macro name "\u0041"`)],
  ['a block without an end', 'try\nactivate'],
])('runs nothing of a script with %s', async ([, script]) => {
  const program = powerPoint()
  await expect(runScript(script!, program)).rejects.toThrow('syntax error')
  expect(program.command).not.toHaveBeenCalled()
})
