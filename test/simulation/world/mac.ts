/*
 * Prepares a home folder and returns replacements for two of Node's modules, so that a program
 * finds this folder as its home and can run `ps` and `osascript`. The add-in's program is loaded
 * into a Node environment of the computer, and its exports carry out the scripts. A script goes
 * from the caller's `stdin` through `run` to `runScript`, and its result or error comes back as
 * from a finished process.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { PassThrough } from 'node:stream'
import { text } from 'node:stream/consumers'
import { promisify } from 'node:util'
import type * as AddinProgram from '../programs/addin'
import { loadProgram } from '../programs/programs'
import type { Computer } from './computer'
import { nodeNames } from './node'

/** Where PowerPoint on macOS may write, and where it takes commands. */
export const macPlaces = (home: string) => ({
  documents: join(home, 'Library/Containers/com.microsoft.powerpoint/Data/Documents'),
  socket: join(home, 'power-point'),
})

/** What the client finds on a Mac: its user's home folder with the add-in, and AppleScript. */
export async function macModules(computer: Computer): Promise<Record<string, object>> {
  const { folder } = computer.options
  const { documents, socket } = macPlaces(folder)
  const office = join(folder, 'Library/Group Containers/UBF8T346G9.Office')
  for (const each of [documents, office]) mkdirSync(each, { recursive: true })
  writeFileSync(join(office, 'Lumora.ppam'), '')

  const node = computer.nodeFor()
  const require = node.globals['require'] as (name: string) => object
  await loadProgram('addin', nodeNames)(node.globals)
  const { runScript, ScriptedPowerPoint } = node.exports() as typeof AddinProgram

  async function run(program: string, input: PassThrough) {
    // The first line names the columns.
    if (program === 'ps') return { stdout: computer.powerPoint ? 'COMMAND\nMicrosoft PowerPoint' : '' }
    // Waits until the caller ends `stdin`; until then no script runs. `ps` is answered before
    // this, so its input may stay open.
    const script = await text(input)
    if (program !== 'osascript') throw new Error(`There is no ${program}.`)
    try {
      return { stdout: (await runScript(script, new ScriptedPowerPoint(socket))) ?? '' }
    } catch (error) {
      // Rejects as a promisified `execFile` does, with the message in `stderr`.
      throw Object.assign(new Error('osascript'), { stderr: `execution error: ${(error as Error).message}` })
    }
  }
  function execute(program: string) {
    const stdin = new PassThrough()
    // The promise has its `child` at once, so that the caller can write the script while `run`
    // waits for it.
    return Object.assign(run(program, stdin), { child: { stdin } })
  }
  // `promisify` takes the function under `promisify.custom` as it is, so `execute` answers the
  // promised form, while a direct call of `execFile` does nothing.
  return {
    'node:os': { ...require('node:os'), homedir: () => folder },
    'node:child_process': { execFile: Object.assign(() => {}, { [promisify.custom]: execute }) },
  }
}
