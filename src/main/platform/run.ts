import { execFile } from 'node:child_process'
import { promisify } from 'node:util'

const execute = promisify(execFile)

/** Windows looks for a program in the working directory first, which may be a folder of somebody else's files. */
const cwd = process.platform === 'win32' ? `${process.env['SystemRoot']}\\System32` : undefined

/** Runs a system program and returns its stdout. No shell is involved, so arguments need no escaping. */
export async function run(program: string, ...args: string[]): Promise<string> {
  const { stdout } = await execute(program, args, { cwd, windowsHide: true, maxBuffer: 16 * 1024 * 1024 })
  return stdout
}
