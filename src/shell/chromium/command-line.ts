import type { CommandLine } from 'electron'

/** Parses `--name=value` items and ignores all other arguments. */
function readSwitches(items: readonly string[]): Map<string, string> {
  const switches = new Map<string, string>()
  for (const item of items) {
    const [, name, value = ''] = /^--([^=]+)(?:=(.*))?$/s.exec(item) ?? []
    if (name) switches.set(name.toLowerCase(), value)
  }
  return switches
}

/** Switches whose values are lists: a second one adds to the first instead of replacing it. */
const lists = new Set(['disable-features', 'enable-features', 'host-resolver-rules'])

/** Switches from the client's command line and from its code. All of them reach Chromium, as in Electron. */
export class ShellCommandLine implements Partial<CommandLine> {
  private readonly switches: Map<string, string>

  constructor(items: readonly string[]) {
    this.switches = readSwitches(items)
  }

  hasSwitch = (name: string): boolean => this.switches.has(name.toLowerCase())
  getSwitchValue = (name: string): string => this.switches.get(name.toLowerCase()) ?? ''

  appendSwitch = (name: string, value = ''): void => {
    const earlier = lists.has(name) && this.switches.get(name)
    this.switches.set(name.toLowerCase(), earlier ? `${earlier},${value}` : value)
  }

  removeSwitch = (name: string): void => void this.switches.delete(name.toLowerCase())

  /** The command line for Chromium: the shell's own switches, then the client's. */
  withDefaults(defaults: Record<string, string | undefined>): string[] {
    const all = new ShellCommandLine([])
    for (const [name, value] of [...Object.entries(defaults), ...this.switches]) {
      if (value !== undefined) all.appendSwitch(name, value)
    }
    return [...all.switches].map(([name, value]) => (value ? `--${name}=${value}` : `--${name}`))
  }
}
