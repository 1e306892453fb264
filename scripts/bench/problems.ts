/*
 * Measures how smoothly the enlarged result of a problem is drawn while 500 simulated students
 * answer it. The class is set up before the problem is sent, and frames are counted until the page
 * shows that all have submitted. The idle rate is taken afterwards on the same view.
 */
import { slideNumbers } from '../../test/support/addin'
import { sendProblem } from '../../test/support/problems'
import { Rig } from '../../test/support/rig'
import { countFrames, type Bench, type Figure } from './measure'

const students = 500
const answerWithin = 10_000

export async function measure({ service }: Bench): Promise<Figure[]> {
  const rig = new Rig(service)
  try {
    const client = await rig.inShow()
    const { page, button, lessonId } = client
    await rig.school.control('class', { students, lessonId, behaviours: ['answering'], answerWithin })
    await sendProblem(client, slideNumbers.multipleChoice)
    await button('作答情况').click()
    await button('放大').click()

    const submitted = page.getByText(`已提交:${students}/${students}`)
    // The count ends with the last answer, not after a fixed time. If an answer is lost, the text
    // never appears and the wait fails instead of giving a figure.
    const busy = await countFrames(page, () => submitted.waitFor())
    const idle = await countFrames(page, 5000)
    const share = Math.round((100 * busy.perSecond) / idle.perSecond)
    return [
      {
        what: `Frames of the enlarged result while ${students} students answer within ten seconds, against idle`,
        measured: `${share} % (${Math.round(busy.perSecond)} to ${Math.round(idle.perSecond)} a second); it ends at ${await submitted.innerText()}`,
        wanted: 'at least 90 %, and every answer counted',
      },
    ]
  } finally {
    await rig.stop()
  }
}
