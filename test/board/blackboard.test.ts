/*
 * Drives the writing board in the teacher's client and checks it on the canvas, in the page's
 * store, and in the messages that a student or the service receives. Routes hold back or refuse
 * the requests that create a board until the test lets them go, which fixes the order of writing,
 * closing and creation. The tests go through several boards in one lesson, a lost page and a
 * crash, a light-sensing board, and the question whether the class is on a slide or on a board.
 * Within a test, later steps rely on the boards and strokes left by earlier ones.
 */
import { setTimeout as sleep } from 'node:timers/promises'
import { usesElectron } from '../../scripts/launch'
import { play, readRecording, sampleRecording } from '../../stand-ins/light-board/recording'
import { useTile } from '../support/actions-bar'
import { blackboardOf } from '../support/blackboard'
import { expect, it } from '../support/fixtures'
import { drawLine, inkAt, inkInPicture } from '../support/ink'
import { stateInPage } from '../support/page-store'
import { enterLesson, seededLesson } from '../support/lesson'
import { openHome } from '../support/sign-in'
import { showPdf } from '../support/slides'

const [black, red] = ['#000000', '#ff3f00']

/** Runs in the page. */
async function countUnsent(): Promise<number> {
  // page.evaluate passes the function to the page as text, so it can use nothing declared outside
  // itself, and this helper has to live inside it.
  const result = <T>(request: IDBRequest<T>) =>
    new Promise<T>(resolve => request.addEventListener('success', () => resolve(request.result)))
  const database = await result(indexedDB.open('UnsentMessages'))
  const count = await result(database.transaction('messages').objectStore('messages').count())
  // The count is polled, so each run closes its own connection; one left open would block a later
  // upgrade or deletion of the database.
  database.close()
  return count
}

it('keeps what is written on several boards, and sends old and new strokes on a clear ground', async ({
  inLesson: client,
  school,
}) => {
  const { page } = client
  const { root, canvas, press, shows } = blackboardOf(client)
  const student = await (await school.checkIn('Priya Nair', client.inviteCode)).connect('student')
  await student.next('hello')
  await expect.poll(() => school.connected(client.lessonId, 'addin')).toHaveLength(1)
  // Probes for the lines drawn below: one at y 200 far from the eraser, one at y 200 beside it,
  // and one on the line at y 300. The eraser runs down x 300, so (330, 200) is reached through its
  // width alone.
  const ink = () => inkAt(canvas, [150, 200], [330, 200], [150, 300])

  // Before the service has created the board, it can be closed, and what is written is kept for it.
  let createBoard = () => {}
  // The executor runs at once, so createBoard is the real resolver before the route is set.
  // Requests hang on the promise until it is called, and pass straight through afterwards.
  const isCreated = new Promise<void>(done => (createBoard = done))
  await page.route('**/create_board_cover', route => isCreated.then(() => route.continue()), { times: 2 })
  await useTile(client, '课堂互动', '板书')
  await press('关闭')
  await root.waitFor({ state: 'detached' })
  // Once refused, it is asked for again, also if nothing more is written.
  let refuse = () => {}
  const isRefused = new Promise<void>(done => (refuse = done))
  const refusal = { status: 500 }
  // Playwright tries the route registered last first, so this one takes the next request and is
  // then used up. The repeated request falls to the earlier route and waits there for createBoard.
  await page.route('**/create_board_cover', route => isRefused.then(() => route.fulfill(refusal)), {
    times: 1,
  })
  await useTile(client, '课堂互动', '板书')
  await root.waitFor()
  await drawLine(page, [100, 200], [500, 200])
  // Let go only after the line is finished, so that no further writing can be what sets off the
  // new request.
  refuse()
  await page.getByText('网络链接不畅').waitFor()
  // waitForRequest sees only requests that start after it is called, so the refused one cannot
  // pass for the new one.
  await page.waitForRequest('**/create_board_cover')
  await press('关闭')
  // Closing has to wait: the page says that it is sending, and the board goes only after the
  // creation is let through.
  await page.getByText('发送中').waitFor()
  createBoard()
  await student.next('newboard')
  expect(await student.next('touchdata')).toMatchObject({ draw: { action: 'write', color: black } })
  await student.next('boardclose')
  await root.waitFor({ state: 'detached' })
  await useTile(client, '课堂互动', '板书')
  // One board in all: neither the first opening nor the refused request has left another behind.
  await shows('1/1')
  // A pen that leaves the board and comes back goes on with its stroke.
  await page.mouse.move(600, 400)
  await page.mouse.down()
  await page.mouse.move(-5, 400)
  await page.mouse.move(600, 420)
  await page.mouse.move(700, 420)
  // It is released over another program.
  const devtools = await page.context().newCDPSession(page)
  // Reports a move with no button held although no release was sent, which is how a page learns
  // that the button was let go elsewhere.
  await devtools.send('Input.dispatchMouseEvent', { type: 'mouseMoved', x: 700, y: 420, buttons: 0 })
  // The way back runs from (-5, 400) to (600, 420), so halfway, near x 297, it is at y 410. Ink
  // there shows that the part from outside was drawn too; (650, 420) lies on what follows.
  expect(await inkAt(canvas, [297, 410], [650, 420])).toEqual([black, black])
  if (!usesElectron) {
    // Under Wayland, a mouse's moves arrive as a pen's.
    const pen = { type: 'mouseMoved', pointerType: 'pen', button: 'left', buttons: 1 } as const
    await page.mouse.move(600, 500)
    await page.mouse.down()
    for (const place of [
      { x: 590, y: 500 },
      { x: -5, y: 500 },
      { x: 600, y: 520 },
      { x: 700, y: 520 },
    ]) {
      await devtools.send('Input.dispatchMouseEvent', { ...pen, ...place })
    }
    await page.mouse.up()
    // The same path as the mouse's, 100 lower, so its halfway point is (297, 510).
    expect(await inkAt(canvas, [297, 510], [650, 520])).toEqual([black, black])
    // A page that is busy gets all of them as one event.
    await page.mouse.move(600, 600)
    await page.mouse.down()
    // Not awaited yet: the loop blocks the page's main thread for half a second, and the moves
    // have to be sent within that time.
    const isBusy = page.evaluate(() => {
      for (const end = performance.now() + 500; performance.now() < end;);
    })
    // The protocol counts timestamps in seconds, hence the division; index / 20 then sets the
    // moves 50 ms apart.
    const now = Date.now() / 1000
    const moves = [
      { x: 650, y: 700 },
      { x: 700, y: 700 },
      { x: 750, y: 700 },
      { x: 800, y: 600 },
    ].map((place, index) =>
      devtools.send('Input.dispatchMouseEvent', { ...pen, ...place, timestamp: now + index / 20 }),
    )
    // The moves are sent without waiting for one another, since a wait after each could outlast
    // the busy half second.
    await Promise.all([isBusy, ...moves])
    await page.mouse.up()
    // The stroke goes from (600, 600) down to y 700 and up to (800, 600). If only the last
    // position of the merged event were used, it would be a straight line at y 600 and leave (700,
    // 700) blank.
    expect(await inkAt(canvas, [700, 700])).toEqual([black])
  }
  await press('板擦')
  await drawLine(page, [300, 120], [300, 220])
  expect(await ink()).toEqual([black, '', ''])

  // The first board comes back from its cover, and the second from its strokes.
  let createNext = () => {}
  const isNextCreated = new Promise<void>(done => (createNext = done))
  await page.route('**/create_board_cover', route => isNextCreated.then(() => route.continue()), { times: 1 })
  await press('新建')
  // The cover that latecomers get has this too.
  await drawLine(page, [100, 500], [300, 500])
  // Called after the line is drawn, so that the line is written while the next board is still
  // being created.
  createNext()
  await shows('2/2')
  // Once the store holds no strokes of the first board, what appears on going back to it must come
  // from its cover.
  await expect.poll(() => stateInPage(client, 'boards[0].coords.length')).toBe(0)
  await press('画笔')
  await press('红色')
  await drawLine(page, [100, 300], [500, 300])
  // Uploads fail from here on, so the second board gets no cover and has to be redrawn from its
  // strokes.
  await page.route('https://*upload*/**', route => route.fulfill({ status: 400 }))
  await press('上一页')
  await shows('1/2')
  await expect.poll(ink).toEqual([black, '', ''])
  await press('下一页')
  await expect.poll(ink).toEqual(['', '', red])
  expect(await stateInPage(client, 'boards[1].cover')).toBe('')
  await page.unrouteAll()
  await press('上一页')

  await press('关闭')
  await student.next('boardclose')
  await root.waitFor({ state: 'detached' })
  // The turn is told late, but not after the closing.
  const told = (await school.received()).filter(({ op }) => op.startsWith('board'))
  expect(told.at(-1)?.op).toBe('boardclose')
  await useTile(client, '课堂互动', '板书')
  await shows('1/2')
  await drawLine(page, [100, 300], [500, 300])
  // The first press uses up this failure; the second has to succeed on the same board, and its
  // picture includes the line just drawn at y 300.
  await school.fail('/api/v3/lesson/share/screenshot', { status: 500 })
  await press('当前页截屏发送全班')
  await page.getByText('发送失败').waitFor()
  await press('当前页截屏发送全班')
  const { url } = (await student.next('sendcapture'))['share'] as { url: string }
  expect(await inkInPicture(page, url, [150, 200], [330, 200], [150, 300])).toEqual([black, '', red])

  await press('清除本页笔迹')
  await student.next('boardclear')
  expect(await ink()).toEqual(['', '', ''])
})

it('keeps what is written if another page opens before the service has created the board, and over a crash', async ({
  inLesson: client,
  school,
}) => {
  const { page } = client
  const { root, canvas, press, shows } = blackboardOf(client)
  const student = await (await school.checkIn('Priya Nair', client.inviteCode)).connect('student')
  await student.next('hello')
  let refuse = () => {}
  const isRefused = new Promise<void>(done => (refuse = done))
  const refusal = { status: 500 }
  await page.route('**/create_board_cover', route => isRefused.then(() => route.fulfill(refusal)), {
    times: 1,
  })
  await useTile(client, '课堂互动', '板书')
  await root.waitFor()
  await drawLine(page, [100, 200], [500, 200])
  await client.open('/danmus')
  await root.waitFor({ state: 'detached' })
  // The board is off the page when the refusal arrives, so asking again must work without it.
  refuse()
  await student.next('newboard')
  expect(await student.next('touchdata')).toMatchObject({ draw: { action: 'write', color: black } })

  await page.keyboard.press('Escape')
  await useTile(client, '课堂互动', '板书')
  await shows('1/1')
  await expect.poll(() => inkAt(canvas, [300, 200])).toEqual([black])

  // The lesson's socket can't reach the service when the next board is opened.
  await page.evaluate('void (WebSocket.prototype.send = () => {})')
  await school.control('cut', { lessonId: client.lessonId })
  await press('新建')
  await shows('2/2')
  // With this stroke four messages are waiting: the creation and the stroke of each of the two
  // boards.
  await drawLine(page, [100, 300], [500, 300])
  // The first board and its stroke may have been lost too.
  await expect.poll(() => page.evaluate(countUnsent)).toBe(4)

  await client.kill()
  await client.start()
  // Joins before the teacher enters the lesson again, so that it hears what is sent afresh; its
  // list holds nothing from before the crash.
  const later = await (await school.checkIn('Priya Nair', client.inviteCode)).connect('student')
  await later.next('hello')
  const written = () => later.messages.filter(({ op }) => op === 'newboard' || op === 'touchdata')
  await enterLesson(client)
  const { boardId } = (await stateInPage(client, 'boards[1]')) as { boardId: string }
  // When the second board's stroke is the last message, the one before it must be that board's
  // creation, as a stroke must not arrive ahead of its board.
  await expect.poll(() => written().at(-1)).toMatchObject({ op: 'touchdata', draw: { boardid: boardId } })
  expect(written().at(-2)).toMatchObject({ op: 'newboard', board: { boardid: boardId } })
  await useTile(client, '课堂互动', '板书')
  // Locators made before the crash belong to the old page, so they are made anew, and client.page
  // takes the place of the page read at the start.
  const restored = blackboardOf(client)
  await restored.shows('2/2')
  await restored.press('上一页')
  await expect.poll(() => inkAt(restored.canvas, [300, 200])).toEqual([black])

  // A substitute at the same computer begins with a board of their own.
  await restored.press('关闭')
  await later.next('boardclose')
  await client.open('/login')
  await openHome(client, seededLesson.colleague)
  await client.open(`/teacher?id=${client.lessonId}`)
  let create = () => {}
  const isCreated = new Promise<void>(done => (create = done))
  await client.page.route('**/create_board_cover', route => isCreated.then(() => route.continue()))
  await useTile(client, '课堂互动', '板书')
  const own = blackboardOf(client)
  await own.root.waitFor()
  await client.page.mouse.move(100, 200)
  await client.page.mouse.down()
  await client.page.mouse.move(300, 200)
  // Called with the button still down, so the board is created in the middle of the stroke. The
  // probes at x 200 and x 400 lie on the parts drawn before and after.
  create()
  await own.shows('1/1')
  // The stroke goes on.
  await client.page.mouse.move(500, 200)
  await client.page.mouse.up()
  await expect.poll(() => written().at(-1)?.op).toBe('touchdata')
  expect(await inkAt(own.canvas, [200, 200], [400, 200])).toEqual([black, black])
  // The two boards sent again after the crash and the substitute's own: the stroke under way has
  // not led to another.
  expect(later.messages.filter(({ op }) => op === 'newboard')).toHaveLength(3)
})

it('follows a light-sensing board: its buttons turn slides and open boards, its touches write', async ({
  inLesson: client,
  school,
}) => {
  const { root, canvas, shows } = blackboardOf(client)
  // Puts a button's event straight into the store. What it does depends on what is shown: event 1
  // opens the first board over the slides, and a second one when a board is already open.
  const pressButton = (event: number) => client.dispatch('setPaintEventMsg', { event })
  await showPdf(client)
  await expect.poll(() => stateInPage(client, 'fullscreen')).toBe(true)
  await pressButton(5)
  await expect.poll(() => stateInPage(client, 'slideIndex')).toBe(1)

  await pressButton(1)
  await shows('1/1')
  // It is unplugged in the middle of a stroke.
  const point = { pt: { id: 9, x: 100, y: 100, w: 10, h: 10, s: 1 }, t: 0 }
  // One frame is all that arrives of this stroke before the connection list is emptied. The
  // recording played afterwards must still write normally.
  await client.dispatch('setPaintData', { dev_width: 1920, dev_height: 1080, frames: [[point]] })
  await client.dispatch('setConnectPaint', [])
  const student = await (await school.checkIn('Priya Nair', client.inviteCode)).connect('student')
  await student.next('hello')
  await play(readRecording(sampleRecording), client.dispatch)
  expect(await student.next('touchdata')).toMatchObject({ draw: { action: 'write', color: black } })
  await expect.poll(() => stateInPage(client, 'boards[0].coords.at(-1)')).toMatchObject({ color: '#FF3F00' })
  // The wave crosses the axis in the middle of the board.
  const middle = await canvas.evaluate(
    ({ width, height }: HTMLCanvasElement) => [width / 2, height / 2] as const,
  )
  // Accepts a red part from c0 upwards, so a pixel that is not exactly the pen's colour still
  // counts.
  await expect.poll(() => inkAt(canvas, middle)).toEqual([expect.stringMatching(/^#[c-f]/)])

  await pressButton(1)
  await shows('2/2')
  await pressButton(4)
  await shows('1/2')
  // The buttons turned the boards, and the slide below has stayed where event 5 put it.
  expect(await stateInPage(client, 'slideIndex')).toBe(1)
  // In one go, so that a busy machine cannot make two single presses of it.
  const confirm = `bridge.send('store-dispatch', { type: 'setPaintEventMsg', payload: { event: 9 } })`
  await client.page.evaluate(`${confirm}; ${confirm}`)
  await root.waitFor({ state: 'detached' })
})

it('has the class while it covers the slides, whatever is turned below, and gives it back to the slide', async ({
  inLesson: client,
  school,
}) => {
  const { root, press } = blackboardOf(client)
  await showPdf(client)
  // Tells what the class is on from the latest message that decides it: a slide's number for
  // slidenav, otherwise the board message's op. A slidenav with im set is passed over. After a
  // slidenav to 3 it gives 3, and after a following boardnav it gives 'boardnav'.
  const place = async () => {
    const sent = await school.received()
    const last = sent.findLast(
      message =>
        ['newboard', 'boardnav', 'boardclose'].includes(message.op) ||
        (message.op === 'slidenav' && !message.im),
    )
    return last?.op === 'slidenav' ? last.to : last?.op
  }
  await expect.poll(place).toBe(1)

  // Turned just before the board opens, and then below it.
  await client.page.keyboard.press('ArrowRight')
  await useTile(client, '课堂互动', '板书')
  await expect.poll(place).toBe('newboard')
  await school.push(client.lessonId, { op: 'next' })
  await school.push(client.lessonId, { op: 'navtoslide', to: 3 })
  // Unlike place, this counts a slidenav with im too: slide 3 must be told in some form while the
  // class stays on the board.
  const isTurned = async () =>
    (await school.received()).some(({ op, ...slide }) => op === 'slidenav' && 'to' in slide && slide.to === 3)
  await expect.poll(isTurned).toBe(true)
  // After the cut the board has to be announced again, which shows as a change from newboard to
  // boardnav.
  await school.control('cut', { lessonId: client.lessonId })
  await expect.poll(place).toBe('boardnav')
  // A poll ends at its first match, so this wait gives a late slidenav three seconds to turn up
  // and fail the next check.
  await sleep(3000)
  expect(await place()).toBe('boardnav')

  await press('缩小')
  // The class gets slide 3, turned to below the board, and not slide 2, which was up when the
  // board opened.
  await expect.poll(place).toBe(3)
  await client.page.keyboard.press('ArrowLeft')
  await expect.poll(place).toBe(2)
  await press('放大')
  await expect.poll(place).toBe('boardnav')
  // A paper's result takes its place, and is then a small one over the slide.
  await school.push(client.lessonId, { op: 'postquizresult', quizid: 1 })
  await root.waitFor({ state: 'detached' })
  // With the result made small the class is on slide 2; closing the result brings back the board
  // it had displaced, not the slide.
  await client.button('缩小').click()
  await expect.poll(place).toBe(2)
  await client.button('关闭').click()
  await expect.poll(place).toBe('boardnav')
  await press('关闭')
  await expect.poll(place).toBe(2)
  await root.waitFor({ state: 'detached' })

  // The show ends below the board, on a slide that the class has not seen yet.
  await useTile(client, '课堂互动', '板书')
  await expect.poll(place).toBe('boardnav')
  await school.push(client.lessonId, { op: 'navtoslide', to: 1 })
  // Slides are counted from 1 in messages and from 0 in slideIndex. The turn must have happened
  // before the show ends.
  await expect.poll(() => stateInPage(client, 'slideIndex')).toBe(0)
  await school.push(client.lessonId, { op: 'endshow' })
  await expect.poll(place).toBe('boardclose')
  // place gives only boardclose here, so the slide messages are looked at on their own: the last
  // must name slide 1, not slide 2 from before the board.
  const slides = (await school.received()).filter(message => message.op === 'slidenav' && !message.im)
  expect(slides.at(-1)).toMatchObject({ to: 1 })
})
