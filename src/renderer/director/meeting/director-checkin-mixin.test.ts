// @vitest-environment jsdom
import { CallFailure } from '@/renderer/common/call-service'
import * as lessonCalls from '@/renderer/features/lesson/lesson-calls'
import { connectStore } from '@/store'
import { inMemoryPage } from '@/store/in-memory'
import { createMasterStore } from '@/store/master'
import { expect, it, vi } from 'vitest'
import { ref } from 'vue'
import { directorCheckinMixin } from './director-checkin-mixin'

vi.mock('@/renderer/features/lesson/lesson-calls')

// Five minutes of failures, then an answer: the check-in must still be pending and get its
// identity from that answer.
it('checks in after an outage, however long that was', async () => {
  vi.useFakeTimers()
  // The mixin calls `useStore`, so the store is connected first.
  await connectStore(inMemoryPage(createMasterStore()).bridge)
  const call = vi.mocked(lessonCalls.checkin).mockResolvedValue(new CallFailure('unreachable'))
  const { checkin, identityId } = directorCheckinMixin(ref('L1'))
  const done = checkin()
  await vi.advanceTimersByTimeAsync(300_000)
  call.mockResolvedValue({ ok: true, data: { lessonToken: 'token', identityId: 5 } } as never)
  // The pause between two attempts must stay within 15 s, even after a long outage.
  await vi.advanceTimersByTimeAsync(15_000)
  await done
  expect(identityId.value).toBe(5)
})
