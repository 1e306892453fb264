import { spawn } from 'node:child_process'
import { readFileSync } from 'node:fs'
import { join } from 'node:path'

/** The script behind a package's command. Node runs it directly, so Windows needs no shell for it. */
function scriptOf(command: string): string {
  const folder = join('node_modules', command === 'tsc' ? 'typescript' : command)
  const { bin } = JSON.parse(readFileSync(join(folder, 'package.json'), 'utf8'))
  return join(folder, typeof bin === 'string' ? bin : bin[command])
}

/** Runs an installed tool. */
export const runTool = (title: string, command: string, args: string[]): Promise<boolean> =>
  runScript(title, [scriptOf(command), ...args])

const failures: string[] = []

/** Of a long run often only the end is kept. */
process.on('exit', () => {
  if (failures.length > 0) console.log(`\n── Failed:\n${failures.join('\n')}`)
})

/** Runs it on Node and prints its output in one piece under the title. Resolves to whether it passed. */
export function runScript(title: string, args: string[]): Promise<boolean> {
  const started = Date.now()
  const child = spawn(process.execPath, args, { stdio: ['ignore', 'pipe', 'pipe'] })
  const output: Buffer[] = []
  child.stdout.on('data', chunk => output.push(chunk))
  child.stderr.on('data', chunk => output.push(chunk))
  return new Promise(resolve => {
    child.on('close', code => {
      console.log(
        `── ${title}: ${code === 0 ? 'ok' : 'FAILED'} (${Math.round((Date.now() - started) / 1000)} s)`,
      )
      const printed = Buffer.concat(output)
      process.stdout.write(printed)
      if (code !== 0) failures.push(`${title}\n${printed.subarray(-2000)}`)
      resolve(code === 0)
    })
  })
}
