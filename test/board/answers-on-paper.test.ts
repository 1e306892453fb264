/*
 * Plays one lesson in a single long test: six pens write answers to a problem, and the teacher
 * clears, enlarges, comments, shares and goes back over them. Results are checked as sampled
 * colours on the boards, as requests the service has logged, and as state in the page's store.
 * Each step builds on the strokes left by the earlier ones, so moving or dropping one changes what
 * later checks find. Towards the end the comments are followed through a slow database, a restart
 * and a refused request.
 */
import type { Locator } from 'playwright-core'
import { slideNumbers } from '../support/addin'
import { expect, it } from '../support/fixtures'
import { drawLine, inkAt, inkInPicture } from '../support/ink'
import { enterLesson } from '../support/lesson'
import { stateInPage } from '../support/page-store'
import { blot, inPenLesson, penLesson, penProblem } from '../support/pens'
import { sendProblem } from '../support/problems'

const [black, green] = ['#000000', '#7ed321']
const pens = [1, 2, 3, 4, 5, 6]

it('follows six students, and keeps their writing and the comments on it over a restart', async ({ rig }) => {
  const client = await inPenLesson(rig)
  const addin = await rig.addin(client)
  await addin.startShow()
  await client.pens('connect', { pens })
  // Object.assign adds the add-in to the client object itself, not to a copy, so sendProblem gets
  // both in one object.
  const problemId = await sendProblem(Object.assign(client, { addin }), slideNumbers.shortAnswer)
  await penProblem(client)

  // A function rather than a constant, so that client.page is read afresh on each call; a locator
  // stays bound to the page it was made from, and the client is restarted twice below.
  const root = () => client.page.locator('.digital-pen-subject')
  const press = (name: string, within: Locator = root()) => client.button(name, within).click()
  const tool = (name: string) => press(name, root().getByRole('toolbar'))
  // Names match as substrings by default, and Playwright refuses to act on several matches, so
  // first() settles on one board.
  const boardOf = (name: string) => root().getByRole('article', { name }).first()
  const ink = (name: string, x = 100, y = 100) => inkAt(boardOf(name).locator('.strokes'), [x, y])
  const [first, second] = penLesson.students as [string, string]

  await client.button('作答情况').click()
  await press('页面布局')
  await press('2X3')
  const lookUps = '**/get_dot_matrix_address_file_url*'
  // Refused before the pens write, so the strokes must show without an answer to this look-up.
  await client.page.route(lookUps, route => route.fulfill({ status: 503 }))
  await client.pens('write', { pens, strokes: [blot] })
  for (const name of penLesson.students) await expect.poll(() => ink(name)).toEqual([black])
  await client.page.unroute(lookUps)
  await boardOf(first).locator('img').waitFor()

  // Clears the first student's board only. The second's stroke at (100, 100) has to stay for the
  // enlarged board, the shared picture and the restart.
  await press('清空数据', boardOf(first))
  await client.button('确定').click()
  await expect.poll(() => ink(first)).toEqual([''])
  await press('收题')
  await root().getByText('作答结束').waitFor()

  // A pen that drops out leaves the teacher's choice of board alone.
  await boardOf(second).getByRole('heading').click()
  await client.pens('disconnect', { pens: [6] })
  await root().getByRole('listitem').nth(5).locator('.disconnected').waitFor()
  // Read once rather than polled, because the class must still be there after the disconnect has
  // shown in the list.
  expect(await boardOf(second).getAttribute('class')).toContain('controlled')

  // Only the enlarged board takes commands, and the grid catches up afterwards.
  await press('全屏', boardOf(second))
  const enlarged = root().locator('.enlarged .strokes')
  await expect.poll(() => inkAt(enlarged, [100, 100])).toEqual([black])
  await tool('画笔')
  await press('绿色')
  const box = (await enlarged.boundingBox())!
  // Turns coordinates on a sheet of 1120 by 1584 into page pixels: in a box 560 wide, x 200 lies
  // 100 pixels from its left edge. The box has to be measured after enlarging.
  const onPage = (x: number, y: number) =>
    [box.x + (x * box.width) / 1120, box.y + (y * box.height) / 1584] as const
  // Three lines, of which one step back removes the last: (500, 600) on the second stays green,
  // while (500, 800) on the third changes.
  for (const y of [400, 600, 800]) await drawLine(client.page, onPage(200, y), onPage(900, y))
  await tool('后退一步')
  await expect.poll(() => inkAt(enlarged, [500, 600], [500, 800])).toEqual([green, ''])
  await tool('发送全班')
  const shared = () => client.requests('/api/v3/lesson/share/screenshot')
  await expect.poll(shared).not.toEqual([])
  await tool('默认大小')
  await expect.poll(() => ink(second, 500, 600)).toEqual([green])
  // Read again after the size was reset, so that a second request sent in the meantime would fail
  // the count.
  const shares = await shared()
  expect(shares).toHaveLength(1)
  const { url } = shares[0]!.body as { url: string }
  expect(await inkInPicture(client.page, url, [100, 100], [500, 400])).toEqual([
    expect.stringMatching(/^#0/),
    green,
  ])

  await root().locator('.el-switch').click()
  await press(second, root().getByRole('list').first())
  await expect.poll(() => root().getByRole('article').count()).toBe(1)
  await expect.poll(() => ink(second, 500, 400)).toEqual([green])

  // However the page is left, and although the comments are read slowly.
  await client.page.evaluate(async () => {
    // Holds up other work on the comments for a second. A readwrite transaction blocks later ones
    // on the same store and lives as long as requests follow each other, so each count starts the
    // next until the time is up. The function returns at once, and the page is left while the
    // store is still occupied.
    const opening = indexedDB.open('LessonDatabase')
    await new Promise(resolve => (opening.onsuccess = resolve))
    const table = opening.result.transaction('subjectComment', 'readwrite').objectStore('subjectComment')
    const end = Date.now() + 1000
    const occupy = () => Date.now() < end && (table.count().onsuccess = occupy)
    occupy()
  })
  await client.open('/index')
  const handOver = '/api/v3/vote-machine/add-subj-remark'
  const remarks = () => client.requests(handOver)
  // Arrays must match in length here: one request with one remark of two lines, since one of the
  // three drawn was taken back.
  await expect
    .poll(remarks)
    .toMatchObject([{ body: { remark_list: [{ remark_detail: { remark: { lines: [{}, {}] } } }] } }])
  const lookUp = (await client.requests('/v/dot_matrix/get_pen_user_info_list')).at(-1)
  expect(lookUp?.query).toMatchObject({ uv_id: expect.stringMatching(/\d/) })

  await addin.stop()
  await client.restart()
  await enterLesson(client, penLesson.inviteCode)
  await expect.poll(() => stateInPage(client, 'device.penUserList.length')).toBeGreaterThan(0)
  await client.open(`/subject-digital-pen/${problemId}`)
  await press(second, root().getByRole('list').first())
  await expect
    .poll(() => inkAt(boardOf(second).locator('.strokes'), [100, 100], [500, 600]))
    .toEqual([black, green])
  // Taken back after they were handed over.
  await tool('后退一步')
  // Two lines were kept, so two steps back leave none, as the empty list at the end shows.
  await tool('后退一步')
  await expect.poll(() => ink(second, 500, 600)).toEqual([''])
  // The page goes on with another problem, which has no comments, and the lesson is left before the service answers again.
  const refused = client.page.waitForResponse(`**${handOver}`)
  // The wait for the response is set up before the page is left, or a quick answer could be
  // missed. A fulfilled route answers in the browser, so the service still counts one request.
  await client.page.route(`**${handOver}`, route => route.fulfill({ status: 503 }))
  await client.open('/subject-digital-pen/1')
  await refused
  expect(await remarks()).toHaveLength(1)
  await client.restart()
  await enterLesson(client, penLesson.inviteCode)
  await expect.poll(remarks).toMatchObject([{}, { body: { remark_list: [] } }])
})
