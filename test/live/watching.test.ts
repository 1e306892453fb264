/*
 * Watches a live as a student, while a tool pushes the picture and a teacher's phone announces and
 * stops it. `expectPlaying` is the measure throughout: the height tells the definition, green the
 * source, and movement that it isn't a still. The player is closed and opened again in between,
 * the second time without `ReadableStream`, which forces it over to HLS.
 */
import { expect, it } from '../support/fixtures'
import { liveState, pushWithTool, receivedFrame } from '../support/live'
import { colourOf, isMoving } from '../support/media'

it('plays a live in each definition and over HLS, reports the watching, and closes at its end', async ({
  asStudent: client,
  school,
  rig,
}) => {
  const { page, lessonId, inviteCode } = client
  const pushUrl = String((await school.control('live/outside-address'))['pushUrl'])
  rig.onStop(pushWithTool(pushUrl))
  // The live is announced once its picture reaches the service, so that the student doesn't join
  // an empty one.
  await expect.poll(() => receivedFrame(rig.service)).toBeDefined()
  const { phone: teacher } = await school.checkIn('陈志远', inviteCode)
  const { data: live } = await teacher.post<object>('/api/v3/lesson/live/use-live-push-url', {
    mode: 4,
    pushUrl,
  })

  const window = page.locator('.live-video')
  const video = window.locator('video')
  const height = () => video.evaluate((element: HTMLVideoElement) => element.videoHeight)
  const join = page.locator('.join-strip button')
  async function expectPlaying(wantedHeight: number): Promise<void> {
    await expect.poll(height).toBe(wantedHeight)
    await expect.poll(() => colourOf(video)).toBe('green')
    await expect.poll(() => isMoving(video)).toBe(true)
  }

  await join.click()
  await expectPlaying(450)
  await window.getByRole('button', { name: '高清' }).hover()
  await window.getByRole('menuitemradio', { name: '原画' }).click()
  await page.getByText('超清模式对设备性能要求较高').waitFor()
  await expectPlaying(540)

  // Two minutes pass, which completes a batch of heartbeats.
  await page.evaluate(() => {
    // `now` keeps the real function, or the new one would call itself without end. Just the clock
    // of this page jumps; its timers run on as before.
    const now = Date.now
    Date.now = () => now() + 120_000
  })
  // Undefined until a first report has come in, which makes the poll try again.
  const watchTime = async () => Object.values((await liveState(rig.service)).watchTime[lessonId] ?? {})[0]
  await expect.poll(watchTime).toBeGreaterThanOrEqual(20)

  await window.getByRole('button', { name: '关闭直播' }).click()
  await window.waitFor({ state: 'hidden' })
  // A height of 0 shows that the video has let go of its stream, and isn't merely hidden.
  await expect.poll(height).toBe(0)

  // Without streamed downloads FLV cannot be played.
  await page.evaluate(() => Reflect.deleteProperty(globalThis, 'ReadableStream'))
  // Listening starts before the click, or a quick first segment could be missed.
  const segment = page.waitForResponse(/\/HIGH\/index\d+\.ts$/)
  await join.click()
  await segment
  await expectPlaying(540)

  await teacher.post('/api/v3/lesson/live/stop-live', live)
  await page.getByText('老师结束了直播').first().waitFor({ state: 'attached' })
  await window.waitFor({ state: 'detached' })
  expect(await join.count()).toBe(0)
})
