import { execFile } from 'node:child_process'
import { promisify } from 'node:util'

const execute = promisify(execFile)

/** Runs one of the system's programs and gives what it prints. No shell is involved, so arguments stay arguments. */
export async function run(program: string, ...args: string[]): Promise<string> {
  const { stdout } = await execute(program, args, { windowsHide: true, maxBuffer: 16 * 1024 * 1024 })
  return stdout
}
