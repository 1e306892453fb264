// @vitest-environment jsdom
import 'fake-indexeddb/auto'
import { callService } from '@/renderer/common/call-service'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { SendStatus } from '../answering/submit-state'
import { createPostForm } from './post-form'

vi.mock('@/renderer/common/call-service')

/**
 * Answers one call only. `{ ok: false }` without `isNetworkError` means that the service did
 * reply, so the post is known not to have arrived.
 */
const replyWith = (ok: boolean) => vi.mocked(callService).mockResolvedValueOnce({ ok } as never)
/**
 * Builds a new form, as entering the lesson again does, and so reads the stored draft.
 */
const restored = (lessonId = 7, isOver = false) => createPostForm(lessonId, isOver).host

beforeEach(() => void vi.useFakeTimers())
afterEach(() => {
  vi.useRealTimers()
  localStorage.clear()
})

it('saves the draft 3 s after the last change, for its own running lesson only', () => {
  // `setText` cuts the 1500 characters to the 1000 that are expected below.
  createPostForm(7, false).setText('x'.repeat(1500))
  vi.advanceTimersByTime(2999)
  expect(localStorage).toHaveLength(0)
  vi.advanceTimersByTime(1)
  expect(restored()).toMatchObject({ text: 'x'.repeat(1000), sendStatus: SendStatus.ready })
  expect(restored(8)).toMatchObject({ text: '', sendStatus: SendStatus.empty })
  expect(restored(7, true)).toMatchObject({ text: '', sendStatus: SendStatus.closed })

  // The first can't be parsed, the second parses to null, and the third has a text that is not a
  // string. Each must give an empty draft.
  for (const damaged of ['{', 'null', '{"text":5}']) {
    localStorage.setItem('lessontougao7', damaged)
    expect(restored()).toMatchObject({ text: '', sendStatus: SendStatus.empty })
  }
})

it('saves the draft when the window closes or the lesson is entered again, and gives it to no other student', () => {
  createPostForm(7, false, 41).setText('mine')
  // Saves at once, without the 3 s timer.
  window.dispatchEvent(new Event('pagehide'))
  expect(createPostForm(7, false, 41).host.text).toBe('mine')
  createPostForm(7, false, 41).setText('mine too')
  // No time has passed and no event was sent: reading the draft first runs the save that is still
  // pending for its key.
  expect(createPostForm(7, false, 41).host.text).toBe('mine too')
  // Both students share one key, so only the user id inside the copy keeps them apart.
  expect(createPostForm(7, false, 42).host.text).toBe('')
})

it('waits for an upload, keeps a failed post, and keeps what is typed right after a sent one', async () => {
  const { host, setText, send } = createPostForm(7, false)
  setText(' first ')
  host.hasImage = true
  // `hasImage` without an address means that the upload is still running.
  expect(await send()).toBeUndefined()

  host.imageURL = 'https://storage/a.png'
  replyWith(false)
  expect(await send()).toBe('failed')
  replyWith(true)
  // The failed attempt got a reply, so this one posts directly and a single queued reply is
  // enough.
  expect(await send()).toBe('sent')
  expect(vi.mocked(callService).mock.lastCall?.[2]).toEqual({
    content: 'first',
    picture: 'https://storage/a.png',
  })
  expect(host).toMatchObject({ text: '', hasImage: false, sendStatus: SendStatus.sent })

  setText('second')
  // Outlasts both the 2 s notice that the post was sent and the 3 s before a draft is saved.
  vi.advanceTimersByTime(3000)
  expect(host).toMatchObject({ text: 'second', sendStatus: SendStatus.ready })
  expect(restored()).toMatchObject({ text: 'second', hasImage: false })
})

// `posts` counts the first attempt too, so 1 means that nothing was sent again. An age of 60 s
// lies outside the 3 s allowed for clock error.
it.for([
  { name: 'had arrived', newest: { content: 'again', age: 0 }, posts: 1 },
  { name: 'had not', newest: { content: 'older', age: 0 }, posts: 2 },
  {
    name: 'had not, but the same had been posted before',
    newest: { content: 'again', age: 60_000 },
    posts: 2,
  },
])('sends a post whose reply was lost again only if it is missing: it $name', async ({ newest, posts }) => {
  // Also clears the calls of earlier tests, which would be counted at the end.
  vi.mocked(callService).mockReset()
  const { setText, send } = createPostForm(7, false)
  setText('again')
  // The second time the service can't even be asked whether it has the post.
  vi.mocked(callService).mockResolvedValue({ ok: false, isNetworkError: true } as never)
  expect(await send()).toBe('failed')
  // Only asks for the newest post. As that gets no answer, it fails without posting.
  expect(await send()).toBe('failed')
  const items = [{ content: newest.content, createTime: Date.now() - newest.age }]
  vi.mocked(callService).mockImplementation((method: string) =>
    Promise.resolve({ ok: true, data: method === 'GET' ? { items } : {} } as never),
  )
  // The student may have left the lesson meanwhile.
  expect(await createPostForm(7, false).send()).toBe('sent')
  expect(vi.mocked(callService).mock.calls.filter(([method]) => method === 'POST')).toHaveLength(posts)
})

it('does not send a post again that arrived after the student had left the lesson', async () => {
  vi.mocked(callService).mockReset()
  const { setText, send } = createPostForm(7, false)
  setText('once')
  // Never settles, like a request that is still open when the student leaves.
  vi.mocked(callService).mockReturnValueOnce(new Promise(() => {}))
  // Awaiting it would hang. It runs up to the POST synchronously, so the attempt is already noted
  // for the next form.
  void send()
  const items = [{ content: 'once', createTime: Date.now() }]
  vi.mocked(callService).mockResolvedValue({ ok: true, data: { items } } as never)
  expect(await createPostForm(7, false).send()).toBe('sent')
  // The new form finds the post by its GET and sends no second POST.
  expect(vi.mocked(callService).mock.calls.map(([method]) => method)).toEqual(['POST', 'GET'])
})
