/** Runs the part of AppleScript that the client uses. Anything else is a syntax error, and nothing of it is run. */
import { cpSync, mkdirSync, rmSync } from 'node:fs'
import { basename, join } from 'node:path'
import type { PowerPoint } from './power-point'

/** A line whose text literals are replaced by "$" and their number. */
type Line = string

/**
 * A quote and a backslash are missing here because they stand for themselves after a backslash.
 */
const escapes: Record<string, string> = { n: '\n', r: '\r', t: '\t' }

/**
 * Takes the texts out before splitting into lines, so that line breaks, commas or keywords inside
 * a text cannot change the script's structure. `display alert "A" message "B"` becomes `display
 * alert $0 message $1`, with A and B in `texts`.
 */
function readLines(script: string): { lines: Line[]; texts: string[] } {
  const texts: string[] = []
  const code = script.replace(/"((?:[^"\\]|\\[^])*)"/g, (_, literal: string) => {
    const text = literal.replace(/\\([^])/g, (_, character: string) => {
      if (!/["\\nrt]/.test(character)) throw new Error('syntax error: unknown token')
      return escapes[character] ?? character
    })
    // `push` returns the new length, so one less is the index of the text just added.
    return `$${texts.push(text) - 1}`
  })
  // Every complete text is replaced by now, so a quote that is left has no partner.
  if (code.includes('"')) throw new Error('syntax error: a text has no end')
  return { lines: code.split(/[\r\n]+/).map(line => line.trim()), texts }
}

interface Block {
  /** The line that opens it, or a single statement. */
  head: Line
  /**
   * Undefined for a single statement, which is how `check` tells the two apart; an empty block has
   * an empty array.
   */
  body?: Block[]
  /** After "else" or "on error". */
  otherwise?: Block[]
}

/**
 * The end anchor matters: `tell application $0` opens a block, while `tell application $0 to
 * delete …` is a single statement.
 */
const opens = /^(?:if .+ then|tell application \$\d+|try)$/

/**
 * Consumes `lines` in place, and the recursive calls share the array. It stops in front of a line
 * that matches `ends` and leaves it there for the caller to take.
 */
function readBlocks(lines: Line[], ends: RegExp): Block[] {
  const blocks: Block[] = []
  while (lines.length > 0 && !ends.test(lines[0]!)) {
    const head = lines.shift()!
    if (!head) continue
    if (!opens.test(head)) {
      blocks.push({ head })
      continue
    }
    const body = readBlocks(lines, /^(?:end \w+|else|on error)$/)
    const otherwise = /^(?:else|on error)$/.test(lines[0] ?? '')
      ? (lines.shift(), readBlocks(lines, /^end \w+$/))
      : undefined
    // The closing line must repeat the opening word: `tell application $0` needs `end tell`. If
    // the lines have run out, `shift` gives undefined and this fails as well.
    if (lines.shift() !== `end ${head.split(' ')[0]}`) throw new Error(`syntax error: no end of ${head}`)
    blocks.push({ head, body, otherwise })
  }
  return blocks
}

/**
 * Marks a value as coming from a `return`, so that even a bare `return` ends the script and is not
 * mistaken for a statement without a result.
 */
class Returned {
  constructor(readonly value: string | undefined) {}
}

export async function runScript(script: string, powerPoint: PowerPoint): Promise<string | undefined> {
  const { lines, texts } = readLines(script)
  // A stray `end` or `else` stops the reading here, and the lines left over make the script fail.
  const blocks = readBlocks(lines, /^(?:end|else|on error)/)
  if (lines.length > 0) throw new Error(`syntax error: ${lines[0]}`)
  check(blocks)

  const variables = new Map<string, unknown>()
  // Until the script sets the delimiter, a list turns into text with nothing between its items.
  let delimiter = ''
  const asText = (found: unknown) => (Array.isArray(found) ? found.join(delimiter) : String(found))
  const literal = (number: string | undefined) => texts[Number(number)] ?? ''

  // What is neither a text nor a boolean is taken for a number; the patterns in `grammar` let
  // nothing else through.
  function value(source: string): unknown {
    const text = /^\$(\d+)$/.exec(source)
    if (text) return literal(text[1])
    if (source === 'true' || source === 'false') return source === 'true'
    return Number(source)
  }
  // Splitting at commas is enough because texts are placeholders by now: `$1, 1.5, true` gives
  // three items, even if text 1 contains a comma.
  const list = (source: string) => (source.trim() ? source.split(',').map(item => value(item.trim())) : [])

  /** Resolves to a value only if the script returns there, or from its last statement. */
  async function runAll(all: Block[]): Promise<unknown> {
    let last: unknown
    for (const block of all) {
      last = await run(block)
      if (last instanceof Returned) return last
    }
    return last
  }

  async function run({ head, body = [], otherwise = [] }: Block): Promise<unknown> {
    // Without an `on error` part, `otherwise` is empty and the failure is swallowed. A `return`
    // inside the body is a value, not an exception, so it passes through.
    if (head === 'try') return runAll(body).catch(() => runAll(otherwise))
    if (head.startsWith('tell application') && opens.test(head)) return runAll(body)
    if (head.startsWith('if application')) return runAll((await powerPoint.isRunning()) ? body : otherwise)
    // `path` is the text's number as a string, so "0" still counts as found.
    const [, path] = /^if full name of active presentation is \$(\d+) then$/.exec(head) ?? []
    if (path) return runAll((await powerPoint.command('presentation')) === literal(path) ? body : otherwise)
    for (const [pattern, action] of statements) {
      const match = pattern.exec(head)
      if (match) return action(match)
    }
    throw new Error(`syntax error: ${head}`)
  }

  // The first matching pattern decides. Each pattern in `grammar` needs an action here: without
  // one, a statement would pass `check` and fail only after earlier ones had run.
  const statements: [RegExp, (match: RegExpExecArray) => unknown][] = [
    [
      grammar.macro,
      ([, name, parameters]) => powerPoint.command('macro', [literal(name), list(parameters ?? '')]),
    ],
    [grammar.plain, ([command]) => powerPoint.command(command)],
    [grammar.bounds, ([, edges]) => powerPoint.command('bounds', list(edges!))],
    [grammar.side, ([, side, length]) => powerPoint.command('side', [side, Number(length)])],
    [grammar.version, () => powerPoint.command('version')],
    [grammar.presentation, () => powerPoint.command('presentation')],
    [
      grammar.names,
      async ([, variable]) => {
        // Kept as a list; the delimiter in force at the `return` joins it, not the one in force
        // now.
        const names = await powerPoint.command('presentations')
        variables.set(variable!, names)
      },
    ],
    [grammar.delimiter, () => (delimiter = '\n')],
    [grammar.count, ([, things]) => powerPoint.command('count', [things])],
    [
      grammar.property,
      async ([, variable, property]) => {
        const properties = (await powerPoint.command('window')) as Record<string, unknown>
        variables.set(variable!, properties[property!])
      },
    ],
    [
      grammar.variables,
      ([line]) => {
        // `return (a as text) & linefeed & (b as text)` yields the names a and b, whose values are
        // then joined by a linefeed.
        const names = [...line.matchAll(/\((\w+) as text\)/g)].map(([, name]) => name!)
        return new Returned(names.map(name => asText(variables.get(name))).join('\n'))
      },
    ],
    [grammar.result, ([, text]) => new Returned(text && literal(text))],
    [grammar.addin, ([, command]) => powerPoint.command('addin', [command])],
    [grammar.alert, ([, title]) => console.error(literal(title))],
    [
      grammar.duplicate,
      ([, file, folder]) => {
        mkdirSync(literal(folder), { recursive: true })
        cpSync(literal(file), join(literal(folder), basename(literal(file))))
      },
    ],
    [grammar.remove, ([, file]) => rmSync(literal(file))],
  ]

  const result = await runAll(blocks)
  const answer = result instanceof Returned ? result.value : result
  // Only null and undefined mean no answer; `false` and 0 are returned as text.
  return answer == null ? undefined : String(answer)
}

/**
 * A single literal and no expression, so `$0 & (1)` is not a parameter.
 */
const item = String.raw`(?:\$\d+|-?\d+(?:\.\d+)?(?:e[+-]?\d+)?|true|false)`
const variable = String.raw`\(\w+ as text\)`
/**
 * The patterns are anchored at both ends, so anything extra on a line makes it a syntax error.
 */
const grammar = {
  macro: new RegExp(
    String.raw`^run VB macro macro name \$(\d+)(?: list of parameters \{((?:${item}(?:, ${item})*)?)\})?$`,
  ),
  plain: /^(?:activate|save active presentation)$/,
  bounds: /^set the bounds of the active window to \{(-?\d+(?:, -?\d+){3})\}$/,
  side: /^set (left position|top|width|height) of the active window to (-?\d+)$/,
  version: /^version of application id \$\d+$/,
  presentation: /^full name of active presentation$/,
  names: /^set (\w+) to full name of every presentation$/,
  delimiter: /^set AppleScript's text item delimiters to linefeed$/,
  count: /^count of (presentations|slide show windows)$/,
  property: /^set (\w+) to (collapsed|visible|name) of the active window$/,
  variables: new RegExp(`^return ${variable}(?: & linefeed & ${variable})*$`),
  result: /^return(?: \$(\d+))?$/,
  addin:
    /^set (?:lumoraAddin to (register add in) \(\(POSIX file \$\d+\) as text\)|(auto load|loaded|registered) of lumoraAddin to false)$/,
  alert: /^display alert \$(\d+) message \$\d+ as critical buttons \{\$\d+\}$/,
  duplicate:
    /^tell application \$\d+ to duplicate \(POSIX file \$(\d+)\) to \(POSIX file \$(\d+)\) with replacing$/,
  remove: /^tell application \$\d+ to delete \(POSIX file \$(\d+)\)$/,
}

/** As the real interpreter does, before anything runs. */
function check(blocks: Block[]): void {
  // Both branches are checked, so an unknown statement stops the script even in a branch that
  // would not be taken.
  for (const { head, body, otherwise = [] } of blocks) {
    if (body) check([...body, ...otherwise])
    else if (!Object.values(grammar).some(pattern => pattern.test(head)))
      throw new Error(`syntax error: ${head}`)
  }
}
