/*
 * Checks that `movesOf` thins out moves backwards from the newest, which it always keeps.
 */
import { expect, it } from 'vitest'
import { movesOf } from './pointer-moves'

/** A pointer event that stands for moves at these times. */
function eventAfter(times: number[]): PointerEvent {
  const moves = times.map(timeStamp => ({ timeStamp }))
  return { ...moves.at(-1), getCoalescedEvents: () => moves } as unknown as PointerEvent
}

// From 70, the move at 60 is only 10 ms earlier and is dropped, while 50 is 20 ms earlier and
// stays; then 30 and 10. In the first case 15 - 1 is 14, below the 16 ms of a frame.
it.for([
  { name: 'a fast mouse on an idle computer', times: [1, 3, 5, 7, 9, 11, 13, 15], expected: [15] },
  { name: 'a busy computer', times: [10, 20, 30, 40, 50, 60, 70], expected: [10, 30, 50, 70] },
])('takes about one move per frame: $name', ({ times, expected }) => {
  expect(movesOf(eventAfter(times)).map(({ timeStamp }) => timeStamp)).toEqual(expected)
})
