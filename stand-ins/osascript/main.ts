/** Plays macOS's "osascript" for the client. See README.md. */
import { parseArgs } from 'node:util'
import { readFileSync } from 'node:fs'
import { runScript } from './interpreter'
import { PowerPoint } from './power-point'

const { values, positionals } = parseArgs({
  options: { e: { type: 'string', short: 'e', multiple: true } },
  allowPositionals: true,
})
const script = values.e?.join('\n') ?? readFileSync(positionals[0] ?? 0, 'utf8')

runScript(script, new PowerPoint(process.env['LUMORA_POWERPOINT'] ?? '')).then(
  result => result !== undefined && console.log(result),
  (error: Error) => {
    console.error(`execution error: ${error.message}`)
    process.exitCode = 1
  },
)
