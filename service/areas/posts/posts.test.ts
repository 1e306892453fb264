/*
 * Drives the post endpoints through a running service, with a teacher, an author and sometimes a
 * classmate as callers. The tests cover paging and the unread count, who may read a post before
 * and after it is shared, and withdrawal. Some results are read from HTTP replies, others from the
 * messages that reach each member's line.
 */
import { expect, it } from 'vitest'
import type { ListedPost } from '@/shared/records/responses'
import { refusal } from '../../core/errors'
import { inLesson, useService } from '../../test-service'

useService()

const path = '/api/v3/lesson/tougao'

async function withPosts(...contents: string[]) {
  const teacher = await inLesson('陈志远', 'addin')
  const author = await inLesson('Priya Nair', 'student')
  const ids: number[] = []
  // The posts are added one after another, so that ids and positions follow the order of
  // `contents`.
  for (const content of contents) {
    ids.push((await author.caller.post<{ tougaoId: number }>(`${path}/add`, { content })).data.tougaoId)
  }
  return { teacher, author, ids }
}

it('pages around a cursor, and counts the posts that the wall has not shown', async () => {
  const { teacher, ids } = await withPosts(...'abcde')
  async function list(query: string) {
    const { data } = await teacher.caller.get<{ items: ListedPost[] }>(`${path}/list?type=2&count=2&${query}`)
    return data.items.map(({ content }) => content).join('')
  }
  expect(await list(`start=${ids[2]}&direction=0&include=true`)).toBe('cd')
  // Direction 1 reads e d c b a. The cursor c itself is left out, which leaves b and a.
  expect(await list(`start=${ids[2]}&direction=1&include=false`)).toBe('ba')
  expect(await list('start=-1')).toBe('ab')
  expect(await list(`start=${ids[3]}`)).toBe('e')
  const unread = () => teacher.line.messages.filter(({ op }) => op === 'unreadpost').map(m => m['number'])
  // Five posts raise the count to 5. The list from -1 without a direction marks all as read and
  // pushes 0; the last list finds nothing unread and pushes nothing.
  await expect.poll(unread).toEqual([1, 2, 3, 4, 5, 0])
})

it('shows a post to classmates only once it is shared, without its author if the teacher hides names', async () => {
  const { teacher, ids } = await withPosts('mine')
  const other = await inLesson('林晓燕', 'student')
  const read = () => other.caller.get(`${path}/detail?tougaoId=${ids[0]}`)
  expect(await read()).toMatchObject({ code: refusal.notAllowed })
  expect(await other.caller.get(`${path}/list?type=2`)).toMatchObject({ code: refusal.notAllowed })

  // The setting must change before the post is shared, since `anon` is fixed at that moment.
  await teacher.caller.post('/api/v3/user/update-config', { show_user_profile: false })
  teacher.line.send({ op: 'sendpost', postid: ids[0] })
  for (const { line } of [teacher, other]) {
    expect(await line.next('sendpost')).toMatchObject({ post: { postid: ids[0], anon: true } })
  }
  const { data } = await read()
  expect(data).toMatchObject({ content: 'mine', anon: true })
  expect(data).not.toHaveProperty('userName')
})

it('lets only its author withdraw a post, which keeps the positions of the others', async () => {
  const { teacher, author, ids } = await withPosts('first', 'second')
  const withdraw = ({ caller }: typeof author) => caller.post(`${path}/delete`, { tougaoId: ids[0] })
  const at = (index: number) => teacher.caller.get(`${path}/detail/index?tougaoIndex=${index}`)

  expect(await withdraw(teacher)).toMatchObject({ code: refusal.notAllowed })
  expect(await withdraw(author)).toMatchObject({ code: 0 })
  expect(await at(0)).toMatchObject({ code: refusal.postWithdrawn })
  // The second post still answers to position 1, although it is now the only one left in the list.
  expect(await at(1)).toMatchObject({ data: { content: 'second' } })
  expect(await teacher.caller.get(`${path}/list?type=2&start=-1`)).toMatchObject({ data: { totalNum: 1 } })
})
