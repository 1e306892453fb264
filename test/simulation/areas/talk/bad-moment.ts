/*
 * Draws a state of the line with a duration, and puts somebody's computer on such a line until the
 * time is over.
 */
import fc from 'fast-check'
import type { Person } from '../../people/person'
import { lineStates, type LineState } from '../../world/line'

export interface Moment {
  line: LineState
  seconds: number
}

/** How the line is while somebody sends something. It is mostly good. */
export const moments = fc.record({
  line: fc.oneof(
    { weight: 12, arbitrary: fc.constant<LineState>('good') },
    { weight: 1, arbitrary: fc.constantFrom(...lineStates) },
  ),
  seconds: fc.integer({ min: 1, max: 60 }),
})

export function happen({ computer }: Person, { line, seconds }: Moment): void {
  // A line that is bad already keeps its own end. A second timer could otherwise make it good too
  // early or too late.
  if (line === 'good' || computer.line.state !== 'good') return
  computer.line.become(line)
  computer.options.clock.after(seconds * 1000, () => computer.line.become('good'))
}
