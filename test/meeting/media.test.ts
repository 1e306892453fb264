/*
 * Runs a signed-in teacher's client through meetings and checks each step from both ends: the
 * client's state and requests on one side, what the service's SFU reports as sent and received on
 * the other. The helpers read the live value anew at each call, so they can be handed to
 * expect.poll while devices, requests and the SFU settle at their own pace. The first two tests
 * run once for each entry of `providers`; the camera test runs with provider 3 alone.
 */
import type { ClientUnderTest } from '../support/client'
import { expect, it } from '../support/fixtures'
import { enterLesson } from '../support/lesson'
import { cameraArgs, colourOf, sfuState, tonesHeard, watchCaptures } from '../support/media'
import { deviceButton, providers, startMeeting } from '../support/meeting'

const meetingOf = async (client: ClientUnderTest) => (await client.state())['meeting']
/**
 * Takes the first peer, so it speaks for the teacher only while nobody else has joined. It gives
 * undefined while the SFU has no peer at all.
 */
const sentBy = async ({ service }: ClientUnderTest) => (await sfuState(service)).peers[0]?.sends
const devicePosts = async (client: ClientUnderTest) =>
  (await client.requests('/api/v3/lesson/meeting/device')).map(({ body }) => body)

it.for(providers)('failing devices and a final close over $name', async ({ provider }, { rig, school }) => {
  const teacher = await rig.inLesson({ args: await cameraArgs('red') })
  const { page, lessonId } = teacher
  // Set up before the meeting starts, so that the captures the meeting opens are seen too. The end
  // of the test expects none left.
  const captures = await watchCaptures(page)
  await startMeeting(teacher, school, provider)
  // The peer's id is read once just below, and would be '' if the teacher had not joined by then.
  await expect.poll(() => sentBy(teacher)).toEqual(['audio', 'video'])

  // The main process signs for nobody else, and for no other room.
  const [{ id: peerId } = { id: '' }] = (await sfuState(rig.service)).peers
  const sign = (roomId: string, peerId: string) =>
    teacher.invoke('sign-meeting-token', { roomId, peerId, now: Date.now() })
  expect(await sign(lessonId, peerId)).toMatch(/^eyJ/)
  // One argument is wrong at a time, so the room and the peer must each be checked on their own
  // for both answers to be null.
  expect([await sign(lessonId, '1'), await sign('1', peerId)]).toEqual([null, null])

  // The service closes the video, not the teacher. The client has to follow in its state, in what
  // it sends, and in what it reports to the lesson service.
  await school.control('sfu/shut', { kind: 'video' })
  await expect.poll(() => meetingOf(teacher)).toMatchObject({ video: false })
  await expect.poll(() => sentBy(teacher)).not.toContain('video')
  await expect.poll(() => devicePosts(teacher)).toContainEqual({ video: false })

  // A camera that can't be opened is not announced, and the next click tries again.
  await page.evaluate(() => {
    const { mediaDevices } = navigator
    // Bound because getUserMedia throws when it is called without its mediaDevices.
    const getUserMedia = mediaDevices.getUserMedia.bind(mediaDevices)
    mediaDevices.getUserMedia = constraints => {
      if (!constraints?.video) return getUserMedia(constraints)
      // The real function goes back before the rejection, so just one request for video fails.
      // Requests for audio alone pass through without using up the failure.
      mediaDevices.getUserMedia = getUserMedia
      return Promise.reject(new DOMException('broken', 'AbortError'))
    }
  })
  await deviceButton(teacher, '摄像头').click()
  await page.getByText('打开摄像头失败').waitFor()
  await expect.poll(() => meetingOf(teacher)).toMatchObject({ video: false })
  await deviceButton(teacher, '摄像头').click()
  const cameraPosts = async () => (await devicePosts(teacher)).filter(body => 'video' in (body as object))
  // The whole list is compared: false from the shut above, true from the second click. An
  // announcement of the failed click would be an extra entry.
  await expect.poll(cameraPosts).toEqual([{ video: false }, { video: true }])
  await expect.poll(() => colourOf(page.locator(`#uid-${peerId}`))).toBe('red')

  // Taken before the kick and compared afterwards, so that a new connection made in between would
  // show.
  const { connections } = await sfuState(rig.service)
  await school.control('sfu/kick')
  // The account is in the meeting elsewhere: it must stay in it, and this client does not force its way back.
  await page.getByText('你已从其他端进入互动').waitFor()
  await expect.poll(captures).toEqual([])
  expect(await teacher.requests('/api/v3/lesson/meeting/leave')).toEqual([])
  expect(await sfuState(rig.service)).toEqual({ connections, peers: [] })
  // Tokens must not reach the client's output. This looks for the same beginning that the signed
  // token was matched against.
  expect(teacher.output.join('\n')).not.toContain('eyJ')
})

it.for(providers)(
  'only the cameras in view are received over $name',
  async ({ provider }, { rig, school }) => {
    const teacher = await rig.inLesson({ args: await cameraArgs('red') })
    await startMeeting(teacher, school, provider)
    await school.control('class', {
      students: 11,
      meeting: true,
      behaviours: ['joiningMeeting', 'sendingMedia'],
    })
    // A paused video still counts in `all`, but not in `received`. With 11 students the first page
    // receives 8, and the next one the remaining 11 - 8 = 3, while `all` stays 11.
    const cameras = async () => {
      const { peers } = await sfuState(rig.service)
      const all = peers.flatMap(({ receives }) => receives).filter(({ kind }) => kind === 'video')
      return { all: all.length, received: all.filter(({ paused }) => !paused).length }
    }
    await teacher.button('展开').click()
    await expect.poll(cameras).toEqual({ all: 11, received: 8 })
    await teacher.page.locator('.pager.next').click()
    await expect.poll(cameras).toEqual({ all: 11, received: 3 })
    await expect.poll(() => colourOf(teacher.page.locator('.cell').last())).toBe('other')

    // Peers without a tone or without audio drop out, and sorting makes the order of the peers
    // irrelevant.
    const tonesSent = async () => {
      const { peers } = await sfuState(rig.service)
      return peers.flatMap(({ tone, sends }) => (tone && sends.includes('audio') ? [tone] : [])).sort()
    }
    // Must come first: the expected tones on the next line are read just once, so both have to be
    // there already.
    await expect.poll(tonesSent).toHaveLength(2)
    await expect.poll(() => tonesHeard(teacher.page)).toEqual(await tonesSent())
  },
)

it('uses the chosen camera, also after a restart, and notices when it is unplugged', async ({
  rig,
  school,
}) => {
  const teacher = await rig.inLesson({ args: ['--use-fake-device-for-media-stream=device-count=2'] })
  await startMeeting(teacher, school, 3)
  // Without a stream this gives undefined, which keeps the poll going instead of throwing.
  const shownCamera = () =>
    teacher.page
      .locator('video[id^=uid-]')
      .evaluate((video: HTMLVideoElement) => (video.srcObject as MediaStream | null)?.getTracks()[0]?.label)
  await expect.poll(shownCamera).toBe('fake_device_0')

  // aria-haspopup singles out the button that opens the list of devices from one that merely has
  // the same label.
  await teacher.page.locator('.actions-bar button[aria-label="摄像头"][aria-haspopup]').click()
  await teacher.page.getByText('fake_device_1').click()
  await expect.poll(shownCamera).toBe('fake_device_1')
  // The bar's choice is saved at the next reading of the lists.
  const savedCamera = async () => ((await teacher.state())['normalSet'] as { video: string }).video
  // The event causes the new reading of the lists. The id is looked up by label, since it isn't
  // known beforehand.
  const chosenId = await teacher.page.evaluate(async () => {
    navigator.mediaDevices.dispatchEvent(new Event('devicechange'))
    const devices = await navigator.mediaDevices.enumerateDevices()
    return devices.find(({ label }) => label === 'fake_device_1')?.deviceId
  })
  await expect.poll(savedCamera).toBe(chosenId)

  await teacher.restart()
  await enterLesson(teacher)
  // A defined value means that the client is back among the SFU's peers. Only then is the camera
  // turned on, with no choice made again.
  await expect.poll(() => sentBy(teacher)).toBeDefined()
  await teacher.dispatch('changeMeeting', { video: true })
  await expect.poll(shownCamera).toBe('fake_device_1')

  // The fake cameras can't be unplugged, so the browser's signs of it are imitated.
  await teacher.page.locator('video[id^=uid-]').evaluate((video: HTMLVideoElement) => {
    const { mediaDevices } = navigator
    const enumerate = mediaDevices.enumerateDevices.bind(mediaDevices)
    // The shortened list must be in place before the events, so that whoever reads the devices in
    // answer to them finds no camera. The `ended` event is sent by hand because stopping a track
    // from script doesn't fire it.
    mediaDevices.enumerateDevices = async () =>
      (await enumerate()).filter(({ kind }) => kind !== 'videoinput')
    ;(video.srcObject as MediaStream).getTracks()[0]!.dispatchEvent(new Event('ended'))
    mediaDevices.dispatchEvent(new Event('devicechange'))
  })
  await expect.poll(() => meetingOf(teacher)).toMatchObject({ video: false, canEnableCamera: false })
  await expect.poll(() => sentBy(teacher)).not.toContain('video')
})
