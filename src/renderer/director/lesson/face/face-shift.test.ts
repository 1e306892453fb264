/*
 * Feeds faceShift one face position and the present shift per case, and expects the next shift.
 * With a shift of 150 the frame's middle lies at pixel 350 of the picture: a face at 390 is 40
 * away and stays, one at 410 is 60 away and moves the picture to 90.
 */
import { expect, it } from 'vitest'
import { faceShift } from './face-shift'

// A picture of 1000 pixels in a frame of 400. The face is 200 wide, so the dead band is 50.
it.for([
  { name: 'a face off centre comes to the middle', x: 0.35, shift: 0, expected: 150 },
  { name: 'the left edge stays out of the frame', x: 0.12, shift: 0, expected: 300 },
  { name: 'and so does the right', x: 0.88, shift: 0, expected: -300 },
  { name: 'a small movement is ignored', x: 0.39, shift: 150, expected: 150 },
  { name: 'a larger one is followed', x: 0.41, shift: 150, expected: 90 },
  { name: 'a face that the edge cuts is always followed', x: 0.05, shift: 290, expected: 300 },
  { name: 'without a face the picture goes back', x: undefined, shift: 150, expected: 0 },
])('$name', ({ x, shift, expected }) => {
  const face = x === undefined ? null : { xCenter: x, width: 0.2 }
  expect(faceShift(face, { frameWidth: 400, pictureWidth: 1000, shift })).toBeCloseTo(expected)
})
