// @vitest-environment jsdom
import { API } from '@/renderer/common/api'
import { callService } from '@/renderer/common/call-service'
import { connectStore } from '@/store'
import { inMemoryPage } from '@/store/in-memory'
import { createMasterStore } from '@/store/master'
import { expect, it, vi } from 'vitest'
import { endShare, postLeave, startShare } from './meeting-calls'

vi.mock('@/renderer/common/call-service')
vi.useFakeTimers()
await connectStore(inMemoryPage(createMasterStore()).bridge)

it('tells the service of the end of a share until it knows, unless a new one has begun', async () => {
  const posts = () => vi.mocked(callService).mock.calls.map(([, address]) => address)
  const failure = { ok: false, isTemporary: true }
  vi.mocked(callService).mockResolvedValue({ ok: true } as never)
  // The queued failure answers the first post only; later ones get the lasting `ok`.
  vi.mocked(callService).mockResolvedValueOnce(failure as never)
  void endShare()
  // The line takes the meeting, too.
  void postLeave()
  await vi.advanceTimersByTimeAsync(60_000)
  // The retry joins the end of the line, so the leave, which was already waiting, goes first.
  expect(posts()).toEqual([API.end_share, API.leave_meeting, API.end_share])

  // `mockClear` forgets the recorded calls but keeps the lasting `ok` answer.
  vi.mocked(callService)
    .mockClear()
    .mockResolvedValueOnce(failure as never)
  void endShare()
  // Raises the share counter, so the failed `endShare` is no longer wanted. A late retry would end
  // the new share.
  void startShare({} as never)
  await vi.advanceTimersByTimeAsync(60_000)
  expect(posts()).toEqual([API.end_share, API.start_share])
})
