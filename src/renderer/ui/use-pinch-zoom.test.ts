// @vitest-environment jsdom
import { afterEach, expect, it } from 'vitest'
import { effectScope, nextTick } from 'vue'
import { usePinchZoom } from './use-pinch-zoom'

let scope = effectScope()
afterEach(() => scope.stop())

async function setUp() {
  const element = document.body.appendChild(document.createElement('div'))
  scope = effectScope()
  const zoom = scope.run(() => usePinchZoom(element))!
  await nextTick()
  function pointer(type: string, pointerId: number, clientX: number): void {
    // A mouse event's `button` defaults to 0, the only one that a press accepts.
    const event = new MouseEvent(`pointer${type}`, { clientX, bubbles: true })
    element.dispatchEvent(Object.assign(event, { pointerId }))
  }
  return { ...zoom, view: zoom.transformStyleData, pointer }
}

it('scales by a fixed step per move, within the limits, and drags on from the centre', async () => {
  const { view, pointer } = await setUp()
  pointer('down', 1, 0)
  pointer('move', 1, 30)
  pointer('down', 2, 100)
  // Each move widens the gap by a pixel and adds 0.02: 1 + 40 × 0.02 = 1.8. Pinching also clears
  // the offset of 30.
  for (let n = 1; n <= 40; n++) pointer('move', 2, 100 + n)
  expect(view).toEqual({ scale: 1.8, translate: { x: 0, y: 0 } })

  // With three pointers down, moves are recorded but neither drag nor scale.
  pointer('down', 3, 500)
  pointer('move', 2, 150)
  pointer('up', 3, 500)
  expect(view.scale).toBe(1.8)

  // Sixty steps reach 3; the rest would give 3.02, which is refused.
  for (let n = 1; n <= 100; n++) pointer('move', 2, 200 + n)
  expect(view.scale).toBe(3)

  pointer('up', 1, 30)
  // The drag restarts from the remaining pointer's last position, 300.
  pointer('move', 2, 310)
  expect(view.translate.x).toBe(10)
})

it.for([
  [0.5, 200],
  [2, 100],
] as const)('at scale %d each drag of 100 pixels adds %d to the offset', async ([scale, offset]) => {
  const { view, pointer, setScale } = await setUp()
  setScale(scale)
  for (const end of ['up', 'cancel']) {
    pointer('down', 1, 50)
    pointer('move', 1, 150)
    pointer(end, 1, 150)
    pointer('move', 1, 900)
  }
  // At 0.5 the distance is divided by 0.5, giving 200; above 1 the divisor stays 1. The second
  // drag continues from the first one's offset.
  expect(view.translate.x).toBe(2 * offset)
})
