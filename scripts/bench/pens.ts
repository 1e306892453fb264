/*
 * Lets sixty pens write four pages each into one problem, and checks that the saved strokes hold
 * the same points in the same order. The answers view is open meanwhile, and its frame rate is
 * compared with that of two idle seconds just before. Saved strokes are read after the problem has
 * been closed.
 */
import { sampleAnswer } from '../../stand-ins/pens/recordings'
import { serialOf } from '../../stand-ins/pens/pens'
import { useTile } from '../../test/support/actions-bar'
import { inPenLesson, penProblem, savedStrokes } from '../../test/support/pens'
import { Rig } from '../../test/support/rig'
import { countFrames, timed, type Bench, type Figure } from './measure'

const pens = Array.from({ length: 60 }, (_none, index) => index + 1)
const pages = ['1.1', '1.2', '1.3', '1.4']
/** Milliseconds between two points of one pen. */
const interval = 10

export async function measure({ service }: Bench): Promise<Figure[]> {
  const rig = new Rig(service)
  try {
    const client = await inPenLesson(rig)
    await useTile(client, '课堂互动', '纸笔随堂练')
    const problemId = await penProblem(client)
    await client.pens('connect', { pens })
    await client.button('作答情况').click()

    const idle = await countFrames(client.page, 2000)
    // Adds up the writing alone, for the points per second in the report.
    let time = 0
    const busy = await countFrames(client.page, async () => {
      for (const page of pages) time += await timed(() => client.pens('write', { pens, page, interval }))
    })
    await client.button('收题', client.page.locator('.answers')).click()
    await client.page.locator('.answers').getByText('作答结束').waitFor()

    const saved = await savedStrokes(client, problemId)
    let written = 0
    let kept = 0
    for (const pen of pens) {
      // A pen writes the same sample answer on each page, so four copies in a row are expected.
      const points = pages.flatMap(() => sampleAnswer(pen).flat())
      const stored = saved[serialOf(pen)]?.flat() ?? []
      written += points.length
      // Points are compared by position. If the third of ten is lost, the fourth stands in its
      // place, and the rest count as lost too unless neighbours happen to be equal.
      kept += points.filter(({ x, y }, index) => stored[index]?.x === x && stored[index].y === y).length
    }
    return [
      {
        what: 'Points that are saved, in order, when sixty pens write at once',
        measured: `${kept} of ${written}, at ${Math.round((1000 * written) / time)} a second`,
        wanted: 'all',
      },
      {
        what: 'Frames of the answers view meanwhile, against idle',
        measured: `${Math.round((100 * busy.perSecond) / idle.perSecond)} % (${Math.round(busy.perSecond)} to ${Math.round(idle.perSecond)} a second)`,
      },
    ]
  } finally {
    await rig.stop()
  }
}
