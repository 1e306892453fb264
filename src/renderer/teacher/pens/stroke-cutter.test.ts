/*
 * Plays one interleaved event sequence of two pens into the cutter and checks the strokes in the
 * order they are reported, each flattened to pen, page and x values.
 */
import type { PenEventName } from '@/shared/records/pens'
import { expect, it } from 'vitest'
import { createStrokeCutter } from './stroke-cutter'

it('keeps interleaved pens apart, and loses no stroke whose end is not reported', () => {
  const strokes: string[] = []
  const cutter = createStrokeCutter((pen, { pageSerial, coords }) =>
    strokes.push(`${pen} ${pageSerial} ${coords.map(({ x }) => x).join()}`),
  )
  // The NaN point is skipped and "getPen" ends nothing, so 1 and 3 stay one stroke until the page
  // changes to p2. The second "penDown" ends `a p2 4`, which leaves nothing for the "penUp" to
  // report.
  const events: [PenEventName, pen: string, page?: string, x?: number][] = [
    ['penDown', 'a'],
    ['penWrite', 'a', 'p1', 1],
    ['penWrite', 'b', 'p1', 2],
    ['getPen', 'a'],
    ['penWrite', 'a', 'p1', NaN],
    ['penWrite', 'a', 'p1', 3],
    ['penWrite', 'a', 'p2', 4],
    ['penDown', 'a'],
    ['penUp', 'a'],
    ['penDisConnect', 'b'],
    ['penWrite', 'a', 'p2', 5],
  ]
  for (const [name, penSerial, pageSerial, x] of events) {
    cutter.take(name, { event: 'write', penSerial, pageSerial, x, y: 0 })
  }
  // Pen a's last point has no ending event, so its stroke arrives only through this call.
  cutter.endAll()
  expect(strokes).toEqual(['a p1 1,3', 'a p2 4', 'b p1 2', 'a p2 5'])
})
