/*
 * Times how long a slide change takes from the add-in's pipe to a phone that has joined the
 * lesson, and sets it against a bare round trip. The messages are written straight to the pipe in
 * the add-in's frame format, so the add-in's own work is not counted. The limit grows with the
 * measured round trip, so a slow machine gets a larger one.
 */
import { encodeFrame } from '@/shared/addin-frames'
import { once } from 'node:events'
import { connect } from 'node:net'
import { setTimeout as sleep } from 'node:timers/promises'
import { Rig } from '../../test/support/rig'
import { bareRoundTrip, compare, frameTime, timed, type Bench, type Figure } from './measure'

export async function measure({ service }: Bench): Promise<Figure[]> {
  const rig = new Rig(service)
  try {
    const { addin, page, launched, lessonId: lessonid, inviteCode } = await rig.inShow()
    const { presentationId: presentation, slideIds } = await addin.state()
    const phone = await (await rig.school.checkIn('赵敏', inviteCode)).connect('student')
    await phone.next('hello')
    // The stand-in's repeat of its first slide has to pass.
    await sleep(3000)
    // A connection of our own, so that the time starts at the pipe.
    const pipe = connect(launched.plan.pipe).resume()
    rig.onStop(() => pipe.destroy())

    let turns = 0
    async function turnSlide(): Promise<number> {
      await sleep(200)
      // Goes round the first three slides, so each turn names another slide than the last. Index 0
      // is sent as `to: 1`, because `to` counts from one.
      const index = turns++ % 3
      const message = { op: 'slidenav', lessonid, presentation, to: index + 1, slideid: slideIds[index] }
      // The wait begins before the write, or a quick message could arrive with no listener there.
      const arrived = timed(() => once(phone.socket, 'message'))
      pipe.write(encodeFrame(JSON.stringify({ ...message, step: -1, total: 0, im: true })))
      return arrived
    }
    const { ours, baseline } = await compare(turnSlide, () => bareRoundTrip(page, lessonid), 21)
    phone.socket.close()
    return [
      {
        what: "A slide turned in the add-in reaches the teacher's phone",
        measured: `${ours.toFixed(1)} ms (bare round trip ${baseline.toFixed(1)} ms)`,
        wanted: `at most 4 round trips and a frame: ${(4 * baseline + frameTime).toFixed(1)} ms`,
      },
    ]
  } finally {
    await rig.stop()
  }
}
