/*
 * Checks what a full meeting shows and fetches in each layout, and what a student sees of a window
 * that the teacher shares. Both tests run once for each provider. The first compares the tiles on
 * the page with the streams and tones known to the media server, while the second tells the shared
 * windows apart by their colours. Steps start from the layout or share that the one before has
 * left, so their order matters.
 */
import { setTimeout as sleep } from 'node:timers/promises'
import { clickBar, pressBar } from '../support/actions-bar'
import { expect, it } from '../support/fixtures'
import { cameraArgs, colourOf, isMoving, sfuState, tonesHeard } from '../support/media'
import { joinMeeting, providers, startMeeting, tileOf } from '../support/meeting'
import { showPdf } from '../support/slides'
import { timeout } from '../support/waiting'
import { showWindow } from './coloured-window'

it.for(providers)(
  'shows a dozen members in every layout over $name',
  async ({ provider }, { rig, school }) => {
    const client = await rig.inLesson({ args: await cameraArgs('red') })
    const { page, button, lessonId } = client
    const tiles = page.locator('.meeting-tile')
    const peers = async () => (await sfuState(rig.service)).peers
    // Paused streams are left out, so the count falls when the client stops fetching pictures that
    // it doesn't show.
    const camerasReceived = async () =>
      (await peers())
        .flatMap(({ receives }) => receives)
        .filter(({ kind, paused }) => kind === 'video' && !paused)

    await startMeeting(client, school, provider)
    await expect.poll(() => colourOf(tileOf(client, '陈志远'))).toBe('red')
    // 11 students and the teacher make the 12 senders of video that the next step waits for.
    await school.control('class', { students: 11, lessonId, behaviours: ['joiningMeeting', 'sendingMedia'] })
    await expect
      .poll(async () => (await peers()).filter(({ sends }) => sends.includes('video')))
      .toHaveLength(12)

    await button('展开').click()
    await page.getByText('当前人数：12人').waitFor()
    // The first page has nine tiles, of which the client's own needs no receiving, so 8 cameras
    // come in. The second page holds the remaining 12 - 9 = 3, all from others.
    await expect.poll(camerasReceived).toHaveLength(8)
    await expect.poll(() => isMoving(tiles.nth(8))).toBe(true)

    await button('下一页').click()
    await expect.poll(() => tiles.count()).toBe(3)
    await expect.poll(camerasReceived).toHaveLength(3)
    await expect.poll(() => isMoving(tiles.nth(2))).toBe(true)

    // With the column folded only the teacher has a tile, and every voice is still heard, once.
    await button('演讲布局').click()
    await expect.poll(camerasReceived).toHaveLength(8)
    await page.locator('.meeting-speaker .tab').click()
    await expect.poll(camerasReceived).toHaveLength(0)
    await expect.poll(() => colourOf(tiles)).toBe('red')
    await expect.poll(() => isMoving(tiles)).toBe(true)
    const voices = (await peers()).filter(({ tone, sends }) => tone && sends.includes('audio'))
    // Guards the comparison below, which would also hold for two empty lists.
    expect(voices).not.toEqual([])
    // Sorted as numbers, because the default order compares text and would put 1000 before 200.
    const tones = voices.map(({ tone }) => tone!).sort((one, other) => one - other)
    await expect.poll(() => tonesHeard(page)).toEqual(tones)

    await button('返回').click()
    await showPdf(client)
    const bar = page.locator('.meeting-floating')
    await expect.poll(() => bar.locator('.meeting-tile').count()).toBe(5)
    // The bar keeps to the right edge, which moves until the window fills the screen.
    await page.waitForFunction(() => innerWidth === screen.width)
    await bar.hover({ position: { x: 100, y: 80 } })
    // Measured only after the window has filled the screen, since the drag's result is compared
    // with this position.
    const home = (await bar.boundingBox())!
    await page.mouse.move(home.x + 100, home.y + 80)
    await page.mouse.down()
    await page.mouse.move(home.x - 100, home.y + 180, { steps: 4 })
    await page.mouse.up()
    // The mouse goes from 100 to -100 across and from 80 to 180 down, relative to the bar's
    // corner, so the bar must move by -200 and 100.
    await expect.poll(() => bar.boundingBox()).toMatchObject({ x: home.x - 200, y: home.y + 100 })
    await button('最小化', bar).click()
    await bar.getByText(voices[0]!.name).waitFor()
  },
)

/** Two clients start and one share replaces another. Each step still has the usual timeout. */
const longJourney = { timeout: 12 * timeout }

it.for(providers)(
  'shares the chosen window over $name',
  longJourney,
  async ({ provider }, { rig, school }) => {
    const student = await rig.asStudent({ args: await cameraArgs('blue') })
    const screen = await rig.screen()
    const teacher = await rig.inLesson({ args: await cameraArgs('red') })
    await startMeeting(teacher, school, provider)
    await joinMeeting(student)
    await teacher.send('open-danmu-live', { showOpen: true })
    await (await teacher.window('#/danmulive')).getByText('老师已开启弹幕').waitFor()
    // The windows are 400 wide. This one covers 100 to 500 and the green one 600 to 1000, so
    // neither hides the other.
    const notes = await showWindow(rig, screen, 'Blue notes', 0x1010e0, 100)
    await showWindow(rig, screen, 'Green notes', 0x10c010, 600)
    const listWindows = () =>
      teacher.invoke('DESKTOP_CAPTURER_GET_SOURCES', {
        types: ['window'],
        thumbnailSize: { width: 0, height: 0 },
      })
    // The danmu window is open at this moment but isn't expected here. As toEqual allows no extra
    // entry, this also checks that it isn't offered for sharing.
    const names = [await teacher.page.title(), 'Blue notes', 'Green notes']
    await expect.poll(listWindows).toEqual(names.map(name => expect.objectContaining({ name })))
    await teacher.send('close-danmu-live')

    await pressBar(teacher, '共享屏幕')
    await teacher.page.getByRole('radio', { name: 'Green notes' }).click()
    // Meanwhile, a colleague has begun to share.
    const { phone } = await school.checkIn('赵敏', teacher.inviteCode)
    await phone.post('/api/v3/lesson/meeting/join')
    await phone.post('/api/v3/lesson/meeting/share')
    // The teacher's client must know of the colleague's share before the button is pressed, or it
    // would have nothing to ask about.
    await expect.poll(() => teacher.state()).toMatchObject({ meeting: { otherscreen: true } })
    // Even a double click may bring up the question only once, since waitFor rejects a text that
    // matches two elements.
    await teacher.button('共享').dblclick()
    await teacher.page.getByText('赵敏正在共享，确定要停止该共享吗？').waitFor()
    // The colleague stops before the teacher confirms, so the client is asked to end a share that
    // is gone already and must still start its own.
    await phone.post('/api/v3/lesson/meeting/share/cancel')
    await teacher.button('确认').click()
    const share = student.page.locator('#J_screenshare')
    await expect.poll(() => colourOf(share)).toBe('green')
    expect((await share.boundingBox())!.width).toBeGreaterThan(500)
    expect(await teacher.state()).toMatchObject({ meeting: { screen: 1 } })

    // The window now lets clicks through, and its bar follows the real mouse.
    await clickBar(teacher, '新共享', screen)
    await teacher.page.getByRole('radio', { name: 'Blue notes' }).click()
    await teacher.button('共享').click()
    await expect.poll(() => colourOf(share)).toBe('blue')

    // What lies in front of it stays private, and the share ends with the window.
    await showWindow(rig, screen, 'Chat', 0xe01010, 100)
    // The point (300, 550) is the middle of both windows: 100 + 400 / 2 and 400 + 300 / 2. Red
    // there proves that the new window really lies in front.
    await expect.poll(async () => (await screen.screenshot()).color(300, 550)).toBe('#e01010')
    // A poll would be satisfied by a blue frame from before, so the test lets a second of new
    // frames arrive and then looks once.
    await sleep(1000)
    expect(await colourOf(share)).toBe('blue')
    notes.close()
    await share.waitFor({ state: 'hidden' })
  },
)
