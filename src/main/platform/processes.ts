import type { RunningProgram } from '@/shared/records/system'
import { run } from './run'

const isWindows = process.platform === 'win32'

async function listPrograms(): Promise<RunningProgram[]> {
  const listing = await (isWindows ? run('tasklist') : run('ps', 'aux'))
  return readProcesses(listing, isWindows)
}

/** The first running program whose name, in lower case, contains `name`. */
export async function findProgram(name: string): Promise<RunningProgram | undefined> {
  return (await listPrograms()).find(({ pname }) => pname.toLowerCase().includes(name))
}

/** Whether a program's command line contains this text. A script that asks for the program doesn't count. */
export async function isRunning(text: string): Promise<boolean> {
  return (await listPrograms()).some(({ line }) => line.includes(text) && !line.includes('osascript'))
}

/** The systems' lists differ in their header lines and in the column of the name. */
export function readProcesses(listing: string, fromWindows: boolean): RunningProgram[] {
  const lines = listing.split('\n').filter(line => line.trim())
  return lines.slice(fromWindows ? 2 : 1).map(line => {
    const words = line.trim().split(/\s+/)
    return { line, pname: words[fromWindows ? 0 : 10] ?? '', pid: words[1] ?? '' }
  })
}
