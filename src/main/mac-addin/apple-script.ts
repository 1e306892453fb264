/** Forms and runs AppleScript. Texts enter a script only as literals, so nothing in a name is ever run. */
import { runWithInput } from '../platform/run'

export type Parameter = string | number | boolean

/** Line breaks and tabs are written as escapes; every other character stands for itself. */
export function textLiteral(text: string): string {
  const escapes: Record<string, string> = { '\n': '\\n', '\r': '\\r', '\t': '\\t', '\0': '' }
  return `"${text.replace(/[\n\r\t\0"\\]/g, character => escapes[character] ?? `\\${character}`)}"`
}

/** Throws for a number that is none, which would otherwise be read as code. */
function source(parameter: Parameter): string {
  if (typeof parameter === 'string') return textLiteral(parameter)
  if (typeof parameter === 'number' && !Number.isFinite(parameter)) throw new TypeError('not a number')
  return String(parameter)
}

const application = 'application "Microsoft PowerPoint"'

export const tellPowerPoint = (...lines: string[]): string =>
  [`tell ${application}`, ...lines, 'end tell'].join('\n')

/** Does nothing while the presentation program is not running, which `tell` would start. */
export const ifRunning = (script: string): string => `if ${application} is running then\n${script}\nend if`

/** Calls a macro of the add-in. Without `parameters` the list is left out, which differs from an empty one. */
export function macroCall(name: string, parameters?: readonly Parameter[]): string {
  const list = parameters && ` list of parameters {${parameters.map(source).join(', ')}}`
  return `run VB macro macro name ${textLiteral(name)}${list ?? ''}`
}

/** Resolves to what the script returns. An error names neither the script nor its texts, which can hold tokens. */
export const execString = (script: string): Promise<string> => osascript('-', script)

/** `-` stands for the script in `input`. */
export async function osascript(file: string, input = ''): Promise<string> {
  try {
    return (await runWithInput(input, 'osascript', file)).replace(/\n$/, '')
  } catch (error) {
    const { stderr, code } = error as { stderr?: string; code?: number | string }
    throw Object.assign(new Error(stderr?.trim() || `osascript failed: ${code}`), { code })
  }
}
