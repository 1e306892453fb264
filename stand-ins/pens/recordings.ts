/** Strokes to play, in pen units. */
import type { PenPoint } from '@/shared/records/pens'

export type Stroke = PenPoint[]

/** Handwriting: each character's strokes as "x,y" corners in a cell of 6 by 10. */
const characters: Record<string, string[]> = {
  F: ['1,0 1,10', '1,0 6,0', '1,5 5,4.6'],
  N: ['0,10 1,0 5,10 6,0'],
  a: ['5,5 3,4 1,6 0.6,9 2.5,10 4.6,8 5,4.4 5,9 6,10'],
  m: ['0,4.4 0,10 0.6,5.6 2,4.4 3,5.6 3,10 3.6,5.6 5,4.4 6,5.6 6,10'],
  '=': ['0.5,5 5.5,4.8', '0.5,7.6 5.5,7.4'],
  x: ['1,4.5 5,9.5', '5,4.5 1,9.5'],
  '0': ['3,0 1,1.5 0.4,5 1,8.6 3,10 5,8.6 5.6,5 5,1.5 3,0'],
  '1': ['1.6,2 3.4,0 3,10'],
  '2': ['0.6,2 2,0.2 4,0 5.2,2 4.4,5 0.4,10 6,9.8'],
  '3': ['0.8,1 3,0 5,1.4 4.6,3.6 2.4,4.8 5,6 5.2,8.4 3,10 0.5,9'],
  '4': ['4,0 0,7 6,6.8', '4.4,1 4,10'],
  '5': ['1.4,0 1,4.4 3.4,3.8 5.4,6 4.8,9 2.6,10 0.5,9', '1.4,0 5.6,0'],
  '6': ['4.6,0 2,2 0.6,6 1.2,9.2 3.2,10 5.2,8.4 4.8,5.6 2.8,5 0.8,6.6'],
  '7': ['0.4,0.2 5.8,0 2.4,10'],
  '8': ['5,1 3,0 1,1.6 2,4 5,6.4 5,9 3,10 1,9 1,6.6 4.4,3.6 5,1'],
  '9': ['5.2,1.4 3,0 0.8,1.8 1.4,4.4 3.4,4.8 5.2,2.6 5,7 3,10'],
}

/** The points that a pen reports along these corners. */
function trace(corners: PenPoint[]): Stroke {
  const between = (from: PenPoint, to: PenPoint) =>
    [1, 2, 3].map(n => ({ x: from.x + ((to.x - from.x) * n) / 3, y: from.y + ((to.y - from.y) * n) / 3 }))
  return corners
    .flatMap((corner, index) => (index === 0 ? [corner] : between(corners[index - 1]!, corner)))
    .map(({ x, y }) => ({ x: Math.round(x), y: Math.round(y) }))
}

/** Lines of text on the ruling of the service's paper. Characters without a recording are blanks. */
function handwriting(lines: string[]): Stroke[] {
  return lines.flatMap((line, row) =>
    [...line].flatMap((character, column) =>
      (characters[character] ?? []).map(corners =>
        trace(
          corners.split(' ').map(corner => {
            const [x = 0, y = 0] = corner.split(',').map(Number)
            return { x: 600 + column * 240 + x * 28 - y * 3, y: 1280 + row * 400 + y * 28 }
          }),
        ),
      ),
    ),
  )
}

/** A worked answer that differs from pen to pen. */
export function sampleAnswer(seed: number): Stroke[] {
  const [mass, acceleration] = [2 + (seed % 8), 3 + (seed % 5)]
  return handwriting(['F=ma', ` =${mass}x${acceleration}`, ` =${mass * acceleration}N`])
}

/** The centres of the answer card's boxes. */
const boxes = {
  A: [1395, 3433],
  B: [2049, 3433],
  C: [2691, 3433],
  D: [3345, 3433],
  SUBMIT: [4197, 3433],
  RESET: [4197, 4103],
  EMOJI_A: [1373, 5083],
  EMOJI_B: [2287, 5083],
  EMOJI_C: [3206, 5083],
  EMOJI_D: [4120, 5083],
} as const

export type CardBox = keyof typeof boxes

export function tick(box: CardBox): Stroke {
  const [x, y] = boxes[box]
  return trace([
    { x: x - 140, y },
    { x: x - 40, y: y + 130 },
    { x: x + 160, y: y - 150 },
  ])
}
