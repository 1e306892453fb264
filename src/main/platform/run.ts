import { execFile } from 'node:child_process'
import { promisify } from 'node:util'

const execute = promisify(execFile)

/**
 * The working directory for programs without a path. Windows looks for them there first, and ours may be a folder of
 * somebody else's files.
 */
export const cwd = process.platform === 'win32' ? `${process.env['SystemRoot']}\\System32` : undefined

/** Runs a system program and returns its stdout. No shell is involved, so arguments need no escaping. */
export const run = (program: string, ...args: string[]): Promise<string> => runWithInput('', program, ...args)

/** For texts that are long or secret: every user of the computer can list the arguments of its programs. */
export async function runWithInput(input: string, program: string, ...args: string[]): Promise<string> {
  const running = execute(program, args, { cwd, windowsHide: true, maxBuffer: 16 * 1024 * 1024 })
  running.child.stdin?.on('error', () => {}) // a program that ends without reading it
  running.child.stdin?.end(input)
  return (await running).stdout
}
