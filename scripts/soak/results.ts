import { writeFileSync } from 'node:fs'
import { stripVTControlCharacters } from 'node:util'

/** What was done, what went wrong, and what must hold. Written to docs/soak.md. */
export class Results {
  private readonly counts = new Map<string, number>()
  private readonly faults = new Map<string, string[]>()
  private readonly checks = new Map<string, { measured: string; problems: string[] }>()
  private readonly started = Date.now()

  /** Adds to a row of the table of what was done. */
  count(what: string, times = 1): void {
    this.counts.set(what, (this.counts.get(what) ?? 0) + times)
  }

  fault(kind: string): void {
    this.faults.set(kind, [...(this.faults.get(kind) ?? []), this.clock()])
    this.say(`⚡ ${kind}`)
  }

  /** Adds a check to the table, which passes if no problem is reported for it. */
  expect(check: string, measured = ''): void {
    const { problems } = this.checks.get(check) ?? { problems: [] }
    this.checks.set(check, { measured, problems })
  }

  problem(check: string, problem: string): void {
    if (!this.checks.has(check)) this.expect(check)
    // No colours of the terminal, and no folder of this machine.
    const plain = stripVTControlCharacters(problem).replaceAll(`${process.cwd()}/`, '')
    this.checks.get(check)!.problems.push(`${this.clock()} ${plain}`)
    this.say(`✗ ${check}: ${plain}`)
  }

  say(text: string): void {
    console.log(`${this.clock()} ${text}`)
  }

  get hasFailed(): boolean {
    return [...this.checks.values()].some(({ problems }) => problems.length > 0)
  }

  write(file: string, conditions: string): void {
    const checks = [...this.checks].map(([check, { measured, problems }]) => {
      const result = problems.length > 0 ? `**${problems.length} problems**` : 'yes'
      return `| ${check} | ${result} | ${measured} |`
    })
    const problems = [...this.checks].flatMap(([check, { problems }]) =>
      problems.map(problem => `- ${check}: ${problem.replaceAll(/\s+/g, ' ').slice(0, 400)}`),
    )
    const lines = [
      '# Lessons while things fail',
      '',
      `Written by \`npm run soak\`. ${conditions}`,
      '',
      '| What must hold | Held | Measured |',
      '| --- | --- | --- |',
      ...checks,
      ...(problems.length > 0 ? ['', ...problems] : []),
      '',
      '| Fault | Times | At (minutes:seconds) |',
      '| --- | --- | --- |',
      ...[...this.faults].map(([kind, times]) => `| ${kind} | ${times.length} | ${times.join(', ')} |`),
      '',
      '| What was done | Times |',
      '| --- | --- |',
      ...[...this.counts].map(([what, times]) => `| ${what} | ${times} |`),
    ]
    writeFileSync(file, `${lines.join('\n')}\n`)
  }

  /** Since the start, as "7:05". */
  private clock(): string {
    const seconds = Math.round((Date.now() - this.started) / 1000)
    return `${Math.floor(seconds / 60)}:${String(seconds % 60).padStart(2, '0')}`
  }
}
