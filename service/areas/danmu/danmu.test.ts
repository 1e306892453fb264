/*
 * Runs one lesson with a teacher and a student through the life of danmu, from the refusal while
 * they are off to paging and the word cloud. The steps build on each other, as the later
 * expectations count what was sent earlier.
 */
import { expect, it } from 'vitest'
import { refusal } from '../../core/errors'
import { inLesson, useService } from '../../test-service'

useService()

it('takes danmu only while they are on, pages them newest first, and counts those since the last clean', async () => {
  const teacher = await inLesson('陈志远', 'addin')
  const student = await inLesson('Priya Nair', 'student')
  const send = (message: string) =>
    student.caller.post('/api/v3/lesson/danmu/send', { message, wordCloud: true })
  const get = async (path: string) => (await teacher.caller.get(`/api/v3/lesson/danmu/${path}`)).data

  expect(await send('too early')).toMatchObject({ code: refusal.notAllowed })
  teacher.line.send({ op: 'turnondanmu' })
  // The op enables danmu before it broadcasts, so once the message is back the next send is
  // accepted.
  await teacher.line.next('turnondanmu')
  await send('旧的话题')
  await teacher.caller.post('/api/v3/lesson/danmu/wordcloud/clean')
  // The last one has 51 characters, one over the limit, and must not turn up below.
  for (const text of ['函数的极限', '函数函数', 'x'.repeat(51)]) await send(text)

  expect(await teacher.line.next('newdanmu')).toMatchObject({ danmu: '旧的话题' })
  // Cleaning the cloud leaves the list alone: three danmu remain, and the second page of two holds
  // the oldest.
  expect(await get('lesson/get?pageNum=2&pageSize=2')).toMatchObject({ dataList: [{ message: '旧的话题' }] })
  // 函数 occurs three times in two danmu and counts 2, once for each danmu.
  expect(await get('wordcloud/list')).toEqual({
    data: [
      { word: '函数', num: 2 },
      { word: '极限', num: 1 },
    ],
  })
  expect(await get('wordcloud/detail?keyword=极限')).toMatchObject([{ message: '函数的极限' }])
})
