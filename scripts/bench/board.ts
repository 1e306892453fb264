/*
 * Measures how soon a pointer event on the blackboard shows up in a rendered frame, first on an
 * empty board and again after 2,000 strokes. The timed strokes come from the page's mouse, while
 * the bulk in between is dispatched as synthetic events inside the page. Both timings go through
 * the same function, so a difference between them comes from the ink that is already there.
 */
import type { Page } from 'playwright-core'
import { useTile } from '../../test/support/actions-bar'
import { drawLine } from '../../test/support/ink'
import { Rig } from '../../test/support/rig'
import { frameTime, median, percentile, type Bench, type Figure } from './measure'

const manyStrokes = 2000

export async function measure({ service }: Bench): Promise<Figure[]> {
  const rig = new Rig(service)
  try {
    const client = await rig.inLesson()
    const { page } = client
    await useTile(client, '课堂互动', '板书')
    await page.getByText('1/1').waitFor()
    const first = await pointerToInk(page)
    await scribble(page, manyStrokes)
    const last = await pointerToInk(page)

    const figure = (which: string, times: number[]): Figure => ({
      what: `From a pointer event on the blackboard until its frame is rendered, ${which}`,
      measured: `${median(times).toFixed(1)} ms (95 % within ${percentile(times, 95).toFixed(1)} ms)`,
      wanted: `one frame, ${frameTime.toFixed(1)} ms`,
    })
    return [figure('at the first strokes', first), figure(`after ${manyStrokes} strokes`, last)]
  } finally {
    await rig.stop()
  }
}

/** Draws a few strokes with the page's mouse. Each time runs from the event's creation to the end of its frame. */
async function pointerToInk(page: Page): Promise<number[]> {
  const recording = await page.evaluateHandle(() => {
    // The listeners live in the page, so the controller that removes them is kept beside the times
    // and reached later through the handle.
    const recording = { times: [] as number[], stop: new AbortController() }
    for (const type of ['pointermove', 'pointerup'])
      addEventListener(
        type,
        ({ timeStamp }) =>
          // A task that is posted during a frame runs when the frame has been rendered.
          requestAnimationFrame(() => {
            const { port1, port2 } = new MessageChannel()
            port1.onmessage = () => recording.times.push(performance.now() - timeStamp)
            port2.postMessage(0)
          }),
        { signal: recording.stop.signal },
      )
    return recording
  })
  // Eight lines, each starting 30 pixels below the last, from y 150 to y 360.
  for (let row = 0; row < 8; row++) await drawLine(page, [100, 150 + 30 * row], [600, 170 + 30 * row], 25)
  // The comma expression first removes the listeners, then returns the times. Otherwise the first
  // call's listeners would keep running during the scribble and the second call.
  return recording.evaluate(({ times, stop }) => (stop.abort(), times))
}

/** Synthetic events, because the real mouse would take minutes. */
function scribble(page: Page, strokes: number): Promise<void> {
  return page.locator('.lesson-board canvas').evaluate(async (canvas, strokes) => {
    for (let stroke = 0; stroke < strokes; stroke++) {
      for (let step = 0; step <= 20; step++) {
        // Step 0 presses, steps 1 to 19 move and step 20 releases, so each stroke is complete
        // before the next begins.
        const type = step === 0 ? 'pointerdown' : step === 20 ? 'pointerup' : 'pointermove'
        // The remainders spread the starting points over the board without chance, so each run
        // draws the same ink. Stroke 19 starts at x 53, because 19 * 37 = 703 leaves 3.
        const clientX = 50 + ((stroke * 37) % 700) + 3 * step
        const clientY = 80 + ((stroke * 53) % 450) + 12 * Math.sin(step)
        canvas.dispatchEvent(new PointerEvent(type, { clientX, clientY }))
      }
      // Lets a frame pass after every tenth stroke, 200 times for 2,000 strokes, so the events do
      // not all pile up in one task.
      if (stroke % 10 === 9) await new Promise(requestAnimationFrame)
    }
  }, strokes)
}
