/*
 * Holds a meeting and then a video broadcast in one lesson, with voice commands, the blackboard,
 * danmu and a problem going on beside them, and finally hands the lesson to a colleague. Picture
 * and sound are judged where they arrive, at the student's client and the media service. After the
 * meeting and after the handover, the test waits until captures and connections are gone before it
 * goes on.
 */
import { clickBar } from '../support/actions-bar'
import { slideNumbers } from '../support/addin'
import { blackboardOf } from '../support/blackboard'
import { openCompanion } from '../support/companion'
import { expect, it } from '../support/fixtures'
import { enterLesson, seededLesson } from '../support/lesson'
import { liveState, receivedTone } from '../support/live'
import { cameraArgs, colourOf, isMoving, sfuState, tones, watchCaptures } from '../support/media'
import { joinMeeting, startMeeting, tileOf } from '../support/meeting'
import { chooseFromMore } from '../support/student'
import { openVideoDialog, startVideoLive } from '../support/video-live'
import { timeout } from '../support/waiting'
import { answerProblem, exchangeDanmu, letClassIn, windowsOf, writeOnBlackboard } from './steps'

it(
  'meets and broadcasts with the other tools on, until a colleague takes over',
  { timeout: 12 * timeout },
  async ({ screen, rig, school }) => {
    const headless = { DISPLAY: '' } // the teacher has the screen
    const teacher = await rig.inShow({ args: await cameraArgs('red') })
    const student = await rig.asStudent({ env: headless })
    const { page, button, lessonId } = teacher
    // Set up before the companion and the meeting start, so that captures begun by them can be
    // seen.
    const captures = await watchCaptures(page)
    await letClassIn(school, lessonId, ['answering', 'commenting', 'reacting'])

    // The companion hears the teacher all the time, whatever else uses the microphone.
    await openCompanion(teacher, school, screen)
    const say = (text: string) => school.control('speech/say', { text })
    const slide = async () => (await teacher.addin.state()).slide
    await say('下一页')
    await expect.poll(slide).toBe(2)

    await startMeeting(teacher, school, 2, screen)
    await joinMeeting(student)
    await writeOnBlackboard(teacher, student, screen)
    const tile = tileOf(student, seededLesson.teacher)
    await expect.poll(() => colourOf(tile)).toBe('red')
    // Colour alone would also pass with one frozen frame, so movement is checked separately.
    await expect.poll(() => isMoving(tile)).toBe(true)
    await blackboardOf(teacher).press('关闭')
    await clickBar(teacher, '结束直播', screen)
    await button('确认').click()
    await expect.poll(() => sfuState(rig.service)).toMatchObject({ peers: [] })
    await expect.poll(captures).toEqual([])
    await page.getByText('正在结束直播').waitFor({ state: 'hidden' }) // it takes all clicks

    await startVideoLive(teacher, await openVideoDialog(teacher, screen))
    await exchangeDanmu(teacher, student, screen)
    await answerProblem(teacher, student, slideNumbers.singleChoice)
    // The tone stands for the sound as the colour does for the picture: it shows that the
    // teacher's audio has reached the service.
    await expect.poll(() => receivedTone(rig.service)).toBe(tones.red)
    await student.button('点击观看').click()
    await expect.poll(() => isMoving(student.page.locator('.live-video video'))).toBe(true)
    await say('下一页')
    // The problem left the show on the single choice slide, so one step further proves that the
    // companion still hears during the broadcast.
    await expect.poll(slide).toBe(slideNumbers.singleChoice + 1)

    // The colleague takes the lesson over while it is broadcast and recorded.
    const colleague = await rig.asStudent({ as: seededLesson.colleague, env: headless })
    await chooseFromMore(colleague, '切换为老师')
    await button('切换为老师', colleague.page.locator('dialog')).click()
    // The handover waits for the present teacher's consent, given on the teacher's own page.
    await button('同意').click()
    await expect.poll(colleague.route).toContain('from=student')
    await expect.poll(captures).toEqual([])
    await expect.poll(() => liveState(rig.service)).toMatchObject({ pushes: [], lives: [{ ended: true }] })
    // The playback data is polled, as the recording may be listed only some time after the
    // broadcast has ended.
    const recordings = async () =>
      (await school.console.get(`/_control/playback?lessonId=${lessonId}`))['pushes']
    await expect
      .poll(recordings)
      .toContainEqual(expect.objectContaining({ key: expect.stringContaining('recordings/') }))

    await enterLesson(teacher, 'WL3C4')
    // No danmu, blackboard or other tool window may outlive the change of lesson.
    await expect.poll(() => windowsOf(teacher)).toEqual(['laser', 'teacher'])
  },
)
