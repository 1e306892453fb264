import { execFile } from 'node:child_process'
import { promisify } from 'node:util'

const execute = promisify(execFile)

/** Runs a system program and returns its stdout. No shell is involved, so arguments need no escaping. */
export async function run(program: string, ...args: string[]): Promise<string> {
  const { stdout } = await execute(program, args, { windowsHide: true, maxBuffer: 16 * 1024 * 1024 })
  return stdout
}
