/** Plays macOS's "osascript" for the client. See README.md. */
import { readFileSync } from 'node:fs'
import { runScript } from './interpreter'
import { PowerPoint } from './power-point'

const [file = '-'] = process.argv.slice(2)
/**
 * File descriptor 0 is standard input, which is read when no file or "-" is given.
 */
const script = readFileSync(file === '-' ? 0 : file, 'utf8')

runScript(script, new PowerPoint(process.env['LUMORA_POWERPOINT'] ?? '')).then(
  result => result !== undefined && console.log(result),
  (error: Error) => {
    console.error(`execution error: ${error.message}`)
    // Setting the code instead of exiting lets the pending output finish.
    process.exitCode = 1
  },
)
