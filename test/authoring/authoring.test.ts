/*
 * Runs the authoring windows against the add-in on macOS: the problem editor, exercise library,
 * upload and course media. Buttons pressed in the add-in open a window, the test works in its
 * page, and the macros that the add-in receives show what would reach PowerPoint. Results are also
 * read from the other end, by reopening a slide's problem, by listing the library from the
 * teacher's phone or by looking into the folder of exchanged files. Within a test the steps build
 * on each other, since slides, received macros and libraries keep what earlier steps did.
 */
import { readdir } from 'node:fs/promises'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { deployment } from '@/shared/deployment'
import type { LibraryLevel } from '@/shared/endpoints/courseware-library'
import { slideNumbers, type AddinUnderTest } from '../support/addin'
import type { ClientUnderTest } from '../support/client'
import { expect, it } from '../support/fixtures'
import { clickToClose } from '../support/waiting'

const onMac = { env: { LUMORA_PLATFORM: 'darwin' } }
/**
 * Relative to the client's profile. Pictures and exported slides pass through this folder, and
 * several checks below expect it to be empty again afterwards.
 */
const documents = 'Library/Containers/com.microsoft.powerpoint/Data/Documents'

/** What tells a slide's editor from the one before it. */
const headings: Record<number, string> = {
  [slideNumbers.singleChoice]: '请为当前题目设定它的正确答案',
  [slideNumbers.multipleChoice]: '判分规则:',
  [slideNumbers.vote]: '请为当前投票设定它的选择模式',
  [slideNumbers.fillBlank]: '添加空格',
  [slideNumbers.shortAnswer]: '习题设置',
}

/** Opens the slide's problem beside the presentation. */
async function editProblem(client: ClientUnderTest, addin: AddinUnderTest, slide: number): Promise<Page> {
  // The slide has to be in front first, because the edit button carries no slide number.
  await addin.press('go-to', { to: slide })
  await addin.press('edit-problem')
  const page = await client.window('#/problem')
  await page.getByText(headings[slide]!).waitFor()
  return page
}

/**
 * Quotes and a backslash need escaping on the way to a macro, the curly apostrophe is outside
 * ASCII, and the violin takes two UTF-16 units. The text must come back unchanged.
 */
const awkward = '"引号" \\ it’s 🎻'

it('changes the problem of a slide at once, whatever its type', async ({ rig }) => {
  const client = await rig.signedIn(onMac)
  const addin = await rig.addin(client)
  await expect.poll(() => client.invoke('is-mac-addin-linked')).toBe(true)
  // The parameters of each call to one macro, in the order received. Comparing the whole list
  // therefore also catches a call too many.
  const calls = async (macro: string) => (await addin.received(macro)).map(call => call['parameters'])

  const edits: {
    slide: number
    /** They change the slide that is in front by then, so none waits until its field is left. */
    macros: string[]
    /**
     * Makes the changes in an open editor; shows() then checks them, each time in an editor opened
     * anew.
     */
    edit(page: Page): Promise<void>
    shows(page: Page): Promise<void>
  }[] = [
    {
      slide: slideNumbers.singleChoice,
      macros: ['SetAnswer', 'SetScore'],
      async edit(page) {
        await page.getByRole('radio', { name: 'C' }).check()
        // Typed key by key after clearing, so the field passes through "0" and "0." before it
        // holds 0.5.
        await page.getByRole('spinbutton').fill('')
        await page.getByRole('spinbutton').pressSequentially('0.5')
      },
      async shows(page) {
        expect(await page.getByRole('radio', { name: 'C' }).isChecked()).toBe(true)
        expect(await page.getByRole('spinbutton').inputValue()).toBe('0.5')
      },
    },
    {
      slide: slideNumbers.multipleChoice,
      macros: ['SetAnswer', 'SetHalfScore'],
      async edit(page) {
        await page.getByRole('checkbox', { name: 'D' }).check()
        await page.getByRole('button', { name: '本题少选得分: +' }).click()
      },
      async shows(page) {
        // D makes three ticked answers, so the ones the slide already had must be kept.
        expect(await page.locator('.option input:checked').count()).toBe(3)
        expect(await page.getByRole('spinbutton').last().inputValue()).toBe('2.5')
      },
    },
    {
      slide: slideNumbers.vote,
      macros: ['SetPollingCount', 'SetPollingAnonymous'],
      async edit(page) {
        await page.getByRole('spinbutton').fill('9')
        await page.getByRole('checkbox', { name: '匿名投票' }).check()
      },
      async shows(page) {
        // The 9 typed above comes back as 4: the editor holds the count within a limit.
        expect(await page.getByRole('spinbutton').inputValue()).toBe('4')
        expect(await page.getByRole('checkbox', { name: '匿名投票' }).isChecked()).toBe(true)
      },
    },
    {
      slide: slideNumbers.fillBlank,
      macros: ['SetBlankAnswer'],
      async edit(page) {
        await page.getByRole('button', { name: '添加空格' }).click()
        await page.getByText('在右侧选中空格位置').waitFor()
        // The button for adding stays unavailable until the add-in reports that a blank can be
        // inserted at the selection. The click below waits for that.
        await addin.send({ op: 'enableinsert' })
        await page.locator('.add-button:not(.unavailable)').click()
        // The macro for blank 3 shows that the new blank exists. Only then is the last answer
        // field the new one; earlier, the text would go into the answer of blank 2.
        await expect.poll(() => calls('SetFuzzyMatch')).toEqual([[3, false]])
        await page.getByPlaceholder('请输入答案').last().fill(awkward)
      },
      async shows(page) {
        await page.getByText('[ 填空3 ]').waitFor()
        expect(await page.getByPlaceholder('请输入答案').last().inputValue()).toBe(awkward)
      },
    },
    {
      slide: slideNumbers.shortAnswer,
      macros: ['SetRemark'],
      async edit(page) {
        await page.getByRole('checkbox', { name: '附答案解析' }).check()
        // A text that follows at once may share the macro, or need one of its own.
        await expect.poll(() => calls('SetRemark')).toHaveLength(1)
        await page.getByRole('textbox').fill(`${awkward}\n第二行`)
        // The first call came from ticking the box, so the second must carry the text.
        await expect.poll(() => calls('SetRemark')).toHaveLength(2)
      },
      async shows(page) {
        expect(await page.getByRole('textbox').inputValue()).toBe(`${awkward}\n第二行`)
      },
    },
  ]
  for (const { slide, macros, edit } of edits) {
    const editor = await editProblem(client, addin, slide)
    // Taken once the editor is open, so that only macros caused by this edit are looked at. Their
    // order doesn't matter, and others may come between them.
    const before = (await addin.received()).length
    await edit(editor)
    const received = async () => (await addin.received()).slice(before).map(({ op }) => op)
    await expect.poll(received).toEqual(expect.arrayContaining(macros))
  }
  // The wait begins before the message is sent, or a window that closes quickly would be missed.
  // Closing it means that the next round starts with a new page and has to take its values from
  // the slides.
  const closed = (await client.window('#/problem')).waitForEvent('close')
  await addin.send({ op: 'closeproblem' })
  await closed
  for (const [n, { slide, shows }] of edits.entries()) {
    const editor = await editProblem(client, addin, slide)
    await shows(editor)
    await editor.getByRole('button', { name: '保存', exact: true }).click()
    await editor.getByText('保存成功').waitFor()
    // Each save sends exactly one SetProblem: 1 after the first slide, 2 after the second. The
    // edits before must have sent none, or the count would be ahead.
    await expect.poll(async () => (await calls('SetProblem')).length).toBe(n + 1)
  }
  // A third round, as saving must not have altered what the slides hold.
  for (const { slide, shows } of edits) await shows(await editProblem(client, addin, slide))

  // Going to a slide changes nothing on it.
  const sent = (await addin.received()).filter(({ op }) => op.startsWith('Set'))
  const shown = await client.window('#/problem')
  // The two votes differ in their selection mode, so the ticked radio button tells that the editor
  // has moved on to the next slide.
  for (const slide of [slideNumbers.vote, slideNumbers.anonymousVote]) {
    await addin.press('go-to', { to: slide })
    await shown
      .getByRole('radio', { name: slide === slideNumbers.vote ? '多选' : '单选', checked: true })
      .waitFor()
  }
  // A stray macro would need a moment to arrive; compared at once, the lists would be equal
  // anyway.
  await shown.waitForTimeout(500)
  expect((await addin.received()).filter(({ op }) => op.startsWith('Set'))).toEqual(sent)

  // An unreadable problem leaves nothing to edit, least of all the one before.
  await addin.send({ op: 'editproblem', problem: '{', aggressive: true })
  await shown.getByRole('button', { name: '保存', exact: true }).waitFor({ state: 'detached' })
  // A readable problem brings the editor back after the broken one, and the next step needs it
  // open.
  await editProblem(client, addin, slideNumbers.shortAnswer)

  // Nothing reaches the slide any more, and the teacher is told.
  const saves = await calls('SetProblem')
  await addin.send({ op: 'closeconnection' })
  const editor = await client.window('#/problem')
  await editor.getByRole('button', { name: '保存', exact: true }).click()
  await editor.getByText('保存失败').waitFor()
  // The failed save must not have reached the add-in, and the text stays in the editor so that the
  // teacher doesn't lose it.
  expect(await calls('SetProblem')).toEqual(saves)
  expect(await editor.getByRole('textbox').inputValue()).toContain('第二行')
})

it('finds exercises in the library and inserts one with its drawing and table', async ({ rig, school }) => {
  const client = await rig.signedIn(onMac)
  const addin = await rig.addin(client)
  await expect.poll(() => client.invoke('is-mac-addin-linked')).toBe(true)
  const libraries = '/c27/online_courseware/problem_library/get_all_instance_library_list/'
  // Only the first request fails, so the retry button gets the real list.
  await school.fail(libraries, { times: 1, status: 500 })
  await addin.press('library')
  const library = await client.window('/exerciselib/')
  await library.getByText('加载失败').waitFor()
  await library.getByRole('button', { name: '重试' }).click()
  // Matches whatever the number is, for when only the end of loading matters.
  const total = library.getByText(/^共 \d+ 道题$/)
  const bodies = () => library.locator('article > .rich-text').allInnerTexts()
  const choose = async (name: string) => {
    await library.locator('.folder-filter .current').click()
    await library.locator('.tree').getByText(name, { exact: true }).click()
  }
  const search = async (text: string) => {
    await library.getByPlaceholder('搜索和筛选').fill(text)
    await library.keyboard.press('Enter')
  }

  await library.getByText('共 40 道题').waitFor()
  const firstPage = await bodies()
  await library.getByRole('button', { name: '›' }).click()
  await library.getByText('2/2').waitFor()
  await total.waitFor()
  // No exercise of the first page may turn up again on the second.
  expect((await bodies()).filter(body => firstPage.includes(body))).toEqual([])

  await choose('云岭大学公共题库')
  await library.getByText('共 20 道题').waitFor()
  // In a query string "&" would end the value, "#" would cut off the rest and "+" would be read as
  // a space. The search finds its exercise only if they are encoded.
  await search('a&b#+c')
  await library.getByText('共 1 道题').waitFor()
  expect(await bodies()).toEqual([expect.stringContaining('a&b#+c')])

  // The answer to the first search comes after that to the second.
  const path = '/c27/online_courseware/problem_library/all_problems_list'
  await school.fail(path, { times: 1, delayMs: 1500 })
  await search('median')
  await search('keywords of C')
  await library.getByText('keywords of C').waitFor()
  // Longer than the 1500 ms by which the first answer is held back, so that it has arrived and had
  // its chance to replace the newer result.
  await library.waitForTimeout(2000)
  expect(await bodies()).toEqual([expect.stringContaining('keywords of C')])

  // An error page is no picture.
  const address = 'https://files.lumora.example/exercises/gone.png'
  // The failed download gives null and leaves no file behind.
  expect(await client.invoke('save-exercise-file', { problemId: 1, entry: 0, address })).toBeNull()
  expect(await readdir(join(client.profile, documents))).toEqual([])

  await choose('我的题库')
  await search('弹簧振子的位移')
  await library.getByText('共 1 道题').waitFor()
  await library.getByRole('button', { name: '插入' }).click()
  // The add-in has read the files, or it would not have a new slide to edit.
  const editor = await client.window('#/problem')
  await editor.getByText('习题设置').waitFor()
  const [call] = await addin.received('InsertProb')
  // The second parameter is itself JSON. Its Body marks the place of each picture with #Img:n#,
  // and ImagePath names the files to put there.
  const { Body, ImagePath } = JSON.parse((call!['parameters'] as string[])[1]!) as {
    Body: string
    ImagePath: Record<string, { src: string }>
  }
  expect(Body).toBe(
    '弹簧振子的位移为 #Img:0#，实验数据见下表。#Img:1#求振幅、周期和初相。装置与图中的摆具有相同的周期。#Img:2#',
  )
  expect(Object.values(ImagePath).every(({ src }) => src.startsWith(join(client.profile, documents)))).toBe(
    true,
  )
  // The files are only needed until the add-in has read them, and the folder must be empty
  // afterwards.
  await expect.poll(() => readdir(join(client.profile, documents))).toEqual([])
  expect(library.isClosed()).toBe(true)
})

it('uploads the presentation into new folders of both libraries', async ({ rig, school }) => {
  const client = await rig.signedIn(onMac)
  const addin = await rig.addin(client)
  await expect.poll(() => client.invoke('is-mac-addin-linked')).toBe(true)
  // The same teacher's phone reads the libraries from the server, independently of what the upload
  // window claims.
  const phone = await school.phoneOf('林晓燕')

  async function start(button: 'upload-deck' | 'upload-paper', folder: string): Promise<Page> {
    await addin.press(button)
    const page = await client.window('#/upload-cards')
    await page.getByRole('button', { name: '创建新文件夹' }).click()
    await page.getByRole('textbox').fill(folder)
    // It need not be confirmed.
    if (button === 'upload-paper') await page.keyboard.press('Enter')
    // A double click must start only one upload; the count of UploadCollection_Slides below
    // depends on it.
    await page.getByRole('button', { name: '上传', exact: true }).dblclick()
    return page
  }
  // Without an id this lists the top level, otherwise the inside of that folder.
  const listed = async (folderId = '') => {
    const { data } = await phone.get<LibraryLevel>(`/v/cards/own_collections?directory_id=${folderId}`)
    return data
  }

  // Cancelled in the middle: nothing more is exported, and nothing saved.
  const before = (await listed()).collections?.length
  const { host } = new URL(deployment.objectStorage.upload)
  // One upload to the storage hangs for five seconds, which leaves time to cancel while the rest
  // is unfinished.
  await school.fail('/', { host, every: 8, times: 1, delayMs: 5000 })
  const cancelled = await start('upload-deck', 'A')
  await cancelled.getByText('已上传2页，共12页').waitFor()
  expect(await addin.received('UploadCollection_Slides')).toHaveLength(1)
  await clickToClose(cancelled.getByRole('button', { name: '取消' }))
  // Gives an export that wrongly goes on the time to show itself before the calls are counted.
  await new Promise(done => setTimeout(done, 500))
  expect((await addin.received('UploadCollection_Slide')).length).toBeLessThan(12)
  expect((await listed()).collections?.length).toBe(before)
  // Files whose names begin with "master" are left out of the count; everything else has to be
  // gone after an upload, cancelled or not.
  const exported = async () =>
    (await readdir(join(client.profile, documents))).filter(name => !name.startsWith('master'))
  await expect.poll(exported).toEqual([])

  // Without a token the deck would have no pictures.
  await school.fail('/pc/generate_qiniu_token', { times: 1, status: 500 })
  const deckPage = await start('upload-deck', '新学期 & "B"')
  await deckPage.getByText('课件已上传至课件库').waitFor()
  // The title with "&" and quotes must arrive literally, as the folder's id is found by it.
  const folder = (await listed()).directory?.find(({ title }) => title === '新学期 & "B"')
  await expect
    .poll(async () => (await listed(String(folder?.id))).collections)
    .toMatchObject([
      { title: '简谐运动', cover: expect.stringContaining(deployment.objectStorage.public) as string },
    ])
  await expect.poll(exported).toEqual([])
  await clickToClose(deckPage.getByRole('button', { name: '关闭' }))

  // The web site's pages renew the session.
  await addin.press('courses')
  const courses = await client.window('#/mooc')
  // Being attached is enough here: the page only has to have loaded for the session to be renewed.
  await courses.frameLocator('iframe').getByText('音叉 440 Hz').waitFor({ state: 'attached' })
  // Two uploads are turned away with 503, and the paper must still arrive, so they have to be
  // tried again.
  await school.fail('/', { host, times: 2, status: 503 })
  const paperPage = await start('upload-paper', '期中')
  await paperPage.getByText('试卷已上传至试卷库').waitFor()
  const { data } = await phone.get<LibraryLevel>('/v/quiz/own_papers')
  expect(data.directory?.map(({ title }) => title)).toContain('期中')
})

it('puts course media and web videos on slides', async ({ rig }) => {
  const client = await rig.signedIn(onMac)
  const addin = await rig.addin(client)
  await expect.poll(() => client.invoke('is-mac-addin-linked')).toBe(true)
  const calls = async (macro: string) => (await addin.received(macro)).map(call => call['parameters'])

  await addin.press('courses')
  const courses = await client.window('#/mooc')
  // The clip is chosen inside the embedded site, while the buttons for inserting and deleting
  // belong to the window around it.
  await courses.frameLocator('iframe').getByText('音叉 440 Hz').click()
  await courses.getByRole('button', { name: '插入音频' }).dblclick()
  expect(await courses.locator('dd').allInnerTexts()).toContain('《大学物理》（云岭大学）')
  // One call despite the double click. The deletion further down must name the same id, 1002.
  await expect.poll(() => calls('InsertMOOC')).toEqual([['1002', 2, '音叉 440 Hz']])
  await clickToClose(courses.getByRole('button', { name: '删除音频' }))
  await expect.poll(() => calls('DeleteMOOC')).toEqual([['1002']])

  // A clip on the slide is clicked while the page still loads.
  await addin.press('courses')
  const loading = await client.window('#/mooc')
  await addin.send({ op: 'moocpreview', videoId: '1001', fileType: 1 })
  // File type 1 brings up the button for a video, whereas the audio above was inserted with type
  // 2.
  await loading.getByRole('button', { name: '删除视频' }).waitFor()

  await addin.press('web-video')
  const video = await client.window('#/webvideo')
  const field = video.getByRole('textbox')
  await field.fill('https://videos.example/1.html')
  await field.press('Enter')
  await video.getByText('目前不支持该在线视频站点').waitFor()
  const address = 'https://www.bilibili.com/video/BV1ab/?p=2'
  // Quotes around a pasted address are dropped before it is examined.
  await field.fill(`"${address}"`)
  await field.press('Enter')
  // The video's id and the 2 from "p=2" go into the player's address, and the web address follows
  // in single quotes. A single entry also means that the refused site led to no call.
  await expect
    .poll(() => calls('InsertWebVideo'))
    .toEqual([['lumo://blbvvideo/id/BV1ab_2_3', `'${address}'`]])
  expect(await field.inputValue()).toBe('')
})
