/*
 * Follows members into and out of a meeting, and checks each time who is present and which devices
 * are in use. Most tests with two clients start from meetingOfTwo, which returns both of them with
 * their captures and the questions that observe can answer. Presence is compared in the service's
 * list and in the media server's, so a member who has left only one of them makes a test fail.
 * Within a test the steps share one meeting, and each relies on the state that the last one
 * reached.
 */
import { pressBar, useTile } from '../support/actions-bar'
import type { ClientUnderTest } from '../support/client'
import { expect, it } from '../support/fixtures'
import type { Lesson } from '../support/lesson'
import { cameraArgs, colourOf, sfuState, tonesHeard, watchCaptures } from '../support/media'
import {
  deviceButton,
  expectToSeeAndHear,
  joinMeeting,
  providers,
  startMeeting,
  tileOf,
} from '../support/meeting'
import { stateInPage } from '../support/page-store'
import type { Rig } from '../support/rig'
import type { School } from '../support/school'
import { timeout } from '../support/waiting'

const meetingPath = (rest: string) => `/api/v3/lesson/meeting/${rest}`

/** Two clients start, encode and decode, and wait for heartbeats. Each step still has the usual timeout. */
const twoClients = { timeout: 12 * timeout }

/** Starts to record the page's texts, because a toast can be gone before a busy machine looks for it. */
async function watchTexts({ page }: ClientUnderTest) {
  // The handle leaves the set in the page, where it goes on growing, and each poll reads a fresh
  // copy of it.
  const texts = await page.evaluateHandle(() => {
    const seen = new Set<string>()
    const record = () => {
      const nodes = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT)
      while (nodes.nextNode()) seen.add(nodes.currentNode.textContent!.trim())
    }
    new MutationObserver(record).observe(document.body, {
      subtree: true,
      childList: true,
      characterData: true,
    })
    return seen
  })
  // A text must match a whole trimmed text node. As the set forgets nothing, a message that has
  // appeared once can't be awaited a second time.
  return (text: string) => expect.poll(() => texts.evaluate(seen => [...seen])).toContainEqual(text)
}

/** Who is in the meeting, by the service and by the media server. A classmate asks. */
async function observe(rig: Rig, { inviteCode, service }: ClientUnderTest & { inviteCode: string }) {
  // The classmate checks in to the lesson but doesn't join the meeting, and so never turns up in
  // the lists compared here.
  const { phone } = await rig.school.checkIn('Priya Nair', inviteCode)
  type List = { items: { name: string; audio: boolean; video: boolean }[] }
  const members = async () => (await phone.get<List>(meetingPath('member-list'))).data.items
  const present = async () => ({
    service: (await members()).map(({ name }) => name).sort(),
    media: (await sfuState(service)).peers.map(({ name }) => name).sort(),
  })
  return {
    member: async (name: string) => (await members()).find(member => member.name === name),
    // The names must be given in the order that sort() yields, by character code, since only the
    // lists found are sorted. Without names, both lists must be empty.
    expectPresent: (...names: string[]) => expect.poll(present).toEqual({ service: names, media: names }),
  }
}

/**
 * Leaves both members in the meeting with microphone and camera on. The teacher's picture is red
 * and the student's blue, so a colour tells whose picture a tile shows.
 */
async function meetingOfTwo(rig: Rig, provider: number) {
  const teacher = await rig.inLesson({ args: await cameraArgs('red') })
  const student = await rig.asStudent({ args: await cameraArgs('blue') })
  // Watching begins before the meeting does, so that captures started by joining are seen.
  const captures = { teacher: await watchCaptures(teacher.page), student: await watchCaptures(student.page) }
  await startMeeting(teacher, rig.school, provider)
  // The check-in row shows only the latest arrivals; the grid shows everybody.
  await teacher.button('展开', teacher.page.locator('.meeting')).click()
  await joinMeeting(student)
  // The student joins with both devices off, so each of these clicks switches one on.
  await deviceButton(student, '麦克风').click()
  await deviceButton(student, '摄像头').click()
  return { teacher, student, captures, ...(await observe(rig, teacher)) }
}

it.for(providers)(
  'teacher and student see and hear each other over $name',
  twoClients,
  async ({ provider }, { rig, school }) => {
    const { teacher, student, captures, member, expectPresent } = await meetingOfTwo(rig, provider)
    // Kept for comparison after the student has left: a stay in the meeting must not change the
    // user's own data.
    const user = await stateInPage(student, 'user')
    const bothSeeAndHear = () =>
      Promise.all([
        expectToSeeAndHear(teacher, '王梓涵', 'blue'),
        expectToSeeAndHear(student, '陈志远', 'red'),
      ])
    await bothSeeAndHear()
    await expect.poll(() => colourOf(tileOf(student, '(我)'))).toBe('blue')

    // The media server's connections are cut. The rejoin is not taken for another device's.
    await school.control('sfu/cut')
    // Two first joins and one rejoin for each of the two clients make four.
    await expect.poll(() => teacher.requests(meetingPath('join'))).toHaveLength(4)
    await bothSeeAndHear()

    await student.button('退出互动').click()
    await expectPresent('陈志远')
    await expect.poll(captures.student).toEqual([])
    await expect.poll(() => tonesHeard(teacher.page)).toEqual([])
    expect(await stateInPage(student, 'user')).toEqual(user)

    // The devices are on again as they were. By the first heartbeat the join's time-out has passed.
    await joinMeeting(student)
    // The log can hold the teacher's reports too. The student's are picked by a search in the
    // entry's JSON text, wherever in the entry the field stands.
    const reports = async () =>
      (await student.requests(meetingPath('report'))).filter(entry =>
        /"is_teacher":0/.test(JSON.stringify(entry)),
      )
    // Counted before the wait, because reports from before the student left would satisfy a fixed
    // number.
    const { length } = await reports()
    await expect.poll(async () => (await reports()).length).toBeGreaterThan(length)
    await bothSeeAndHear()
    await expect.poll(() => member('王梓涵')).toMatchObject({ audio: true, video: true })

    await teacher.button('结束直播').click()
    await teacher.button('确认').click()
    await expectPresent()
    await expect.poll(captures.teacher).toEqual([])
    await expect.poll(captures.student).toEqual([])
    await student.page.locator('.student-meeting').waitFor({ state: 'detached' })
    await student.button('点击加入').waitFor({ state: 'detached' })
  },
)

it.for(providers)(
  'the teacher’s controls reach the student over $name',
  twoClients,
  async ({ provider }, { rig }) => {
    const { teacher, student, captures, member, expectPresent } = await meetingOfTwo(rig, provider)
    const expectShown = await watchTexts(student)
    const microphone = deviceButton(student, '麦克风')
    // Compares the service's flags with what the media server gets. For { audio: false, video:
    // true } the kinds are ['video'], and a member who still sends sound as well doesn't match.
    const expectDevices = async (devices: { audio: boolean; video: boolean }) => {
      await expect.poll(() => member('王梓涵')).toMatchObject(devices)
      const kinds = (['audio', 'video'] as const).filter(kind => devices[kind])
      const peers = async () => (await sfuState(rig.service)).peers
      await expect.poll(peers).toContainEqual(expect.objectContaining({ name: '王梓涵', sends: kinds }))
    }
    await expectDevices({ audio: true, video: true })

    await teacher.button('课堂控制').click()
    await teacher.button('成员静音').click()
    await teacher.button('确认').click()
    await expectShown('已被老师静音')
    await expectDevices({ audio: false, video: true })
    // The teacher's own microphone must be spared when the members are muted.
    expect(await member('陈志远')).toMatchObject({ audio: true })

    // A message asks, and never switches a device on by itself.
    await rig.school.push(teacher.lessonId, { op: 'controldevice', type: 'audio', value: true })
    await student.page.getByText('老师邀请你发言').waitFor()
    // Checked again once the question is on the screen, when the message has demonstrably been
    // handled.
    await expectDevices({ audio: false, video: true })
    await student.button('否').click()

    // Three clicks in one task: none of them has seen the result of the one before.
    await microphone.evaluate((button: HTMLElement) => [1, 2, 3].forEach(() => button.click()))
    // From off, three switches go on, off and on again, so the device must end up on, for the
    // service and the media server alike.
    await expectDevices({ audio: true, video: true })
    await expectToSeeAndHear(teacher, '王梓涵', 'blue')

    await teacher.button('课堂控制').click()
    await teacher.page.getByText('所有老师和学生都可以共享').click()
    await expectShown('你现在可以共享屏幕了')
    await teacher.button('成员禁言').click()
    await teacher.button('确认').click()
    await expectShown('全员禁言')
    // Unlike the muting above, which left the camera alone, this takes both devices away.
    await expectDevices({ audio: false, video: false })
    await microphone.click()
    // This text differs from the one awaited before the click. The recorder still holds the
    // earlier text, so waiting for that again would prove nothing.
    await expectShown('全员禁言中')

    // The same account joins on a phone.
    const { phone } = await rig.school.checkIn('王梓涵', teacher.inviteCode)
    await phone.post(meetingPath('join'))
    await expectShown('你已从其他端进入互动')
    // The phone joins at the service only and opens no connection to the media server, so the
    // teacher is the one peer left there.
    await expect.poll(async () => (await sfuState(teacher.service)).peers).toHaveLength(1)
    await expect.poll(captures.student).toEqual([])
    await joinMeeting(student)
    await expectPresent('王梓涵', '陈志远')

    // The same, but only the media server says so.
    const { identityId } = (await stateInPage(student, 'user')) as { identityId: number }
    await rig.school.control('sfu/kick', { identityId })
    await joinMeeting(student)
    await expectPresent('王梓涵', '陈志远')
    // Being put out is not the same as leaving: the client must not send a leave, which would
    // concern an account that has joined from elsewhere.
    expect(await student.requests(meetingPath('leave'))).toEqual([])
  },
)

/**
 * One case of the table below. `leave` only sets the departure off; the test that runs it checks
 * the outcome.
 */
interface WayOut {
  name: string
  provider: number
  leave: (teacher: ClientUnderTest & Lesson, school: School) => Promise<unknown>
}

/**
 * The cases take turns between providers 2 and 3, so both are covered without running each case
 * twice.
 */
const waysOut: WayOut[] = [
  {
    name: 'ends the lesson',
    provider: 2,
    async leave(teacher) {
      await pressBar(teacher, '结束授课')
      await teacher.button('结束授课', teacher.page.locator('dialog')).click()
    },
  },
  {
    name: 'switches to the student view',
    provider: 3,
    leave: teacher => useTile(teacher, '更多', '切换为学生'),
  },
  {
    name: 'hands the lesson over to a colleague',
    provider: 2,
    async leave(teacher, school) {
      const { connect, lessonId } = await school.checkIn('赵敏', teacher.inviteCode)
      const watching = await connect('student')
      // The colleague's connection counts as ready once the hello has arrived, and only then is
      // the request for the lesson sent.
      await watching.next('hello')
      watching.send({ op: 'deprive', lessonid: lessonId, role: 'addin', name: '赵敏' })
      await teacher.button('同意').click()
    },
  },
  {
    name: 'hears only after an outage that a colleague has ended it',
    provider: 3,
    async leave(teacher, school) {
      const { phone, lessonId } = await school.checkIn('赵敏', teacher.inviteCode)
      await phone.post(meetingPath('interactive/cancel'))
      await school.control('cut', { lessonId })
    },
  },
]

it.for(waysOut)('the teacher leaves the meeting who $name', async ({ provider, leave }, { rig, school }) => {
  const teacher = await rig.inLesson({ args: await cameraArgs('red') })
  const captures = await watchCaptures(teacher.page)
  const { expectPresent } = await observe(rig, teacher)
  await startMeeting(teacher, school, provider)
  await expectPresent('陈志远')
  // The camera must be running before the departure, or the empty list afterwards would prove
  // nothing.
  await expect.poll(captures).toContain('video')

  await leave(teacher, school)
  await expectPresent()
  await expect.poll(captures).toEqual([])
  // Here the client leaves of its own accord and has to tell the service, in contrast to the
  // student who was put out.
  await expect.poll(() => teacher.requests(meetingPath('leave'))).not.toEqual([])
})

it('hangs up while the closed window waits for the add-in, and returns with the devices off', async ({
  rig,
  school,
}) => {
  const teacher = await rig.inLesson({ args: await cameraArgs('red') })
  const addin = await rig.addin(teacher)
  // The add-in must be in the lesson before the window is closed. The client then keeps running
  // and can be shown again, whereas the same message ends it in the last test.
  await addin.until(state => state.lessonId)
  const captures = await watchCaptures(teacher.page)
  const { member, expectPresent } = await observe(rig, teacher)

  // The start dialog has the camera on too.
  await useTile(teacher, '课堂互动', '开启直播')
  await teacher.button('互动直播').click()
  await expect.poll(captures).toContain('video')
  await teacher.send('win-close', {})
  await expect.poll(captures).toEqual([])
  await teacher.send('show-main-win')

  // The service answers a start when the window is closed already.
  await school.fail('/api/v3/lesson/meeting/interactive', { times: 1, delayMs: 1000 })
  await useTile(teacher, '课堂互动', '开启直播')
  await teacher.button('互动直播').click()
  await teacher.page.locator('.dialog-live-start .start').click()
  await teacher.send('win-close', {})
  // The late start has to be taken back by exactly one cancel.
  await expect.poll(() => teacher.requests('/api/v3/lesson/meeting/interactive/cancel')).toHaveLength(1)
  // Read once instead of polled: by the time of the cancel, no device may be in use.
  expect(await captures()).toEqual([])
  await teacher.send('show-main-win')

  await startMeeting(teacher, school, 3)
  await expectPresent('陈志远')
  await expect.poll(captures).toContain('video')

  await teacher.send('win-close', {})
  await expectPresent()
  await expect.poll(captures).toEqual([])

  await teacher.send('show-main-win')
  await expectPresent('陈志远')
  // The teacher is back in the meeting, but reopening a window must not switch on a microphone or
  // camera unasked.
  expect(await member('陈志远')).toMatchObject({ audio: false, video: false })
})

it(
  'a student leaves by a link to another lesson, and the teacher by closing the window',
  twoClients,
  async ({ rig }) => {
    const { teacher, student, captures, expectPresent } = await meetingOfTwo(rig, 2)
    // Both the microphone and the camera must be in use first, so that the empty list below shows
    // that they were let go.
    await expect.poll(captures.student).toHaveLength(2)
    // Hands the link to the client by starting it a second time. The student must confirm before
    // the current lesson, and the meeting with it, is left.
    await student.startAgain('lumora://join?env=0&code=WL3C4')
    await student.button('确定').click()
    await expectPresent('陈志远')
    await expect.poll(captures.student).toEqual([])

    await teacher.send('win-close', {})
    // Without an add-in to wait for, the client really quits, and the meeting must still lose its
    // last member.
    await teacher.ended()
    await expectPresent()
  },
)
