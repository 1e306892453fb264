import { spawn } from 'node:child_process'
import { createInterface } from 'node:readline'
import { buildAll } from './build'

/** The stand-in service by itself, for clients and tests that are started by hand. */
await buildAll()
const child = spawn(
  process.execPath,
  ['out/service/main.js', '--data=.cache/service', ...process.argv.slice(2)],
  { stdio: ['pipe', 'pipe', 'inherit'] },
)
createInterface(child.stdout).on('line', line => {
  const ready = /^ready (.*)$/.exec(line)?.[1]
  if (!ready) return console.log(line)
  const { greeting, spki, port } = JSON.parse(ready) as { greeting: string[]; spki: string; port: number }
  console.log(greeting.join('\n'))
  console.log(`\nFor a browser that is to be the client's:
  --host-resolver-rules="MAP *.lumora.example 127.0.0.1:${port}"
  --ignore-certificate-errors-spki-list=${spki}`)
})
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.on(signal, () => child.kill('SIGTERM'))
child.on('exit', code => process.exit(code ?? 0))
