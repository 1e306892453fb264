/*
 * Feeds touches to `createLightBoard` and collects the strokes that it sends for the class;
 * drawing on the canvas does nothing here. One test checks positions and pen widths, the other
 * plays short scripts of touches and compares how they are cut into strokes.
 */
import { expect, it } from 'vitest'
import type { WrittenStroke } from './board-input'
import { createLightBoard } from './light-board'

/**
 * With both sizes at 1000, a touch keeps its x in the stroke, and the working area lies between 5
 * and 995, both excluded.
 */
function setUp({ board = [1000, 1000], canvas = [1000, 1000], lineWidth = 4 } = {}) {
  const sent: WrittenStroke[] = []
  const { receive, sendProgress } = createLightBoard({
    size: () => ({ devwidth: canvas[0]!, devheight: canvas[1]! }),
    lineWidth: () => lineWidth,
    drawLine() {},
    eraseLine() {},
    sendCoords: stroke => sent.push(stroke),
  })
  function touch(s: 0 | 1 | 2, x: number, { y = 500, id = 1, size = 10, t = 0, ts = 0 } = {}): void {
    const point = { pt: { id, x, y, w: size, h: size, s }, t: t as 0 | 1, ts }
    receive({ dev_width: board[0]!, dev_height: board[1]!, frames: [[point]] })
  }
  return { sent, touch, sendProgress }
}

// The scale is 2/3, the smaller of 1280/1920 and 800/1080. A contact of 10 gives 10 × 0.4 × 2/3 =
// 8/3. A pen of 16 raises that to a fifth of itself, 3.2 rounded to 3, and a pen of 2 caps it.
it.each([
  { lineWidth: 4, w: 8 / 3 },
  { lineWidth: 16, w: 3 },
  { lineWidth: 2, w: 2 },
])('fits the board into the canvas, with a pen of $lineWidth at $w', ({ lineWidth, w }) => {
  const { sent, touch } = setUp({ board: [1920, 1080], canvas: [1280, 800], lineWidth })
  touch(1, 960, { y: 540 })
  touch(0, 960, { y: 540 })
  // The scaled board is 720 high, which leaves a margin of 40 above: 540 × 2/3 + 40 = 400.
  expect(sent[0]!.coords[0]).toEqual({
    x: 640,
    y: 400,
    w: expect.closeTo(w),
    h: expect.closeTo(w),
    d: 1,
    t: 0,
    s: 1,
  })
})

/** A touch is its state (down, move, up; capital for the eraser), its x, and optionally #contact and @time. */
it.each([
  ['drops points on the edge', 'd5 d6 m995 m20 u30', ['write 6 20 30']],
  ['ignores a repeated position and a stray release', 'u9 d10 m20 m20 u30', ['write 10 20 30']],
  ['replaces a down by a second one', 'd10 d20 u30', ['write 20 30']],
  ['takes one contact at a time', 'd10 d50#2 m60#2 u20 d70#2 u80#2', ['write 10 20', 'write 70 80']],
  [
    'stays with a contact released outside',
    'd10 m20 u999 d50#2 u60#2 tick d30 u40',
    ['write 10 20', 'write 30 40'],
  ],
  [
    'links the pieces of a line',
    'd10 m20 tick tick m30 tick u40',
    ['write 10 20', 'write 20 30', 'write 30 40'],
  ],
  ['does not overlap the pieces of an erasure', 'D10 M20 tick M30 U40', ['erase 10 20', 'erase 30 40']],
  ['leaves nothing on a quick wipe', 'D10 M60 U85', ['erase 10 35 60 85']],
  ['bridges a pause of 400 ms', 'd10@1 m20@401 u30@402', ['write 10 20 30']],
  ['splits at a pause of 600 ms', 'd10@1 m20@2 m50@602 u60@603', ['write 10 20', 'write 50 60']],
  ['leaves a dot at a late release', 'd10@1 m20@2 tick u50@900', ['write 10 20', 'write 50 50']],
  [
    'does not join a stroke to one that was never released',
    'd10 m20 tick d50 u60',
    ['write 10 20', 'write 50 60'],
  ],
  ['erases for good once the eraser shows', 'd10 m20 M30 M40 m50 u60', ['write 10 20', 'erase 30 40 50 60']],
  ['writes if only the down was the eraser’s', 'D10 m20 u30', ['write 10 20 30']],
])('%s', (_name, touches, expected) => {
  const { sent, touch, sendProgress } = setUp()
  for (const word of touches.split(' ')) {
    // `tick` does not match and so stands for a call of `sendProgress`. A time of 0 switches the
    // check for pauses off, hence the timed scripts start at 1.
    const [, state, x, id = 1, ts = 0] = /^([dmu])(\d+)(?:#(\d))?(?:@(\d+))?$/i.exec(word) ?? []
    if (!state) sendProgress()
    else {
      // The position in 'udm' is the state's code: up 0, down 1, move 2.
      const s = 'udm'.indexOf(state.toLowerCase()) as 0 | 1 | 2
      const t = Number(state === state.toUpperCase())
      touch(s, Number(x), { id: Number(id), size: 100, ts: Number(ts), t })
    }
  }
  // A late release gives its x twice, as in 'write 50 50', because it both starts the new stroke
  // and ends it.
  expect(sent.map(({ action, coords }) => [action, ...coords.map(({ x }) => x)].join(' '))).toEqual(expected)
})
