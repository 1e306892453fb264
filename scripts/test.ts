import { spawn } from 'node:child_process'
import { buildAll } from './build'

/** Runs a tool of this project and tells whether it was content. */
function tool(name: string, ...args: string[]): Promise<boolean> {
  return new Promise(done => {
    const child = spawn('npx', ['--no-install', name, ...args], { stdio: ['ignore', 'pipe', 'pipe'] })
    const output: Buffer[] = []
    child.stdout.on('data', piece => output.push(piece))
    child.stderr.on('data', piece => output.push(piece))
    child.on('close', code => {
      console.log(`\n── ${name} ${args.join(' ')} ${code === 0 ? 'ok' : 'FAILED'}`)
      process.stdout.write(Buffer.concat(output))
      done(code === 0)
    })
  })
}

const checks = await Promise.all([
  tool('eslint', '.', '--cache', '--cache-location', '.cache/eslint'),
  tool('tsc', '--noEmit', '-p', 'tsconfig.node.json'),
  tool('tsc', '--noEmit', '-p', 'tsconfig.tools.json'),
  tool('prettier', '--check', '.', '--cache', '--cache-location', '.cache/prettier'),
  tool('vue-tsc', '--noEmit', '-p', 'tsconfig.web.json'),
  tool('vitest', 'run', '--project', 'unit'),
  buildAll().then(
    () => true,
    error => console.error(error),
  ),
])
checks.push(await tool('vitest', 'run', '--project', 'journeys'))
process.exitCode = checks.every(Boolean) ? 0 : 1
