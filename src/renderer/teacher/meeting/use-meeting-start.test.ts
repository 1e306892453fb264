// @vitest-environment jsdom
import { callService } from '@/renderer/common/call-service'
import type { MessageHandlers } from '@/renderer/features/lesson/use-lesson-socket'
import { requestEndInteractive } from '@/renderer/features/meeting/lifecycle/meeting-calls'
import { lessonCommand } from '@/renderer/features/presenter/lesson-commands'
import { connectStore, useStore } from '@/store'
import { inMemoryPage } from '@/store/in-memory'
import { createMasterStore } from '@/store/master'
import { mount } from '@vue/test-utils'
import { expect, it, onTestFinished, vi } from 'vitest'
import { ref } from 'vue'
import { provideOnAir } from '../common/on-air'
import { useMeetingStart } from './use-meeting-start'

/**
 * The handlers that `useMeetingStart` registers, kept so that the test can play the service and
 * send a `hello`.
 */
let handlers: MessageHandlers
vi.mock('vue-router', () => ({ useRoute: () => ({ query: {} }) }))
vi.mock('@/renderer/common/bridge', () => ({ bridge: { send() {}, on: () => () => {} } }))
vi.mock('@/renderer/common/call-service')
vi.mock('@/renderer/features/meeting/lifecycle/meeting-calls')
vi.mock('@/renderer/features/lesson/lesson-session', () => ({
  useLessonSession: () => ({
    checkin: {},
    // Never calls back, so a meeting starts here only by the command or a `hello`.
    onReady() {},
    onMessages: (added: MessageHandlers) => (handlers = added),
    whileInLesson: (work: unknown) => work,
    showLoading() {},
    visibleLoading: ref(false),
  }),
}))
await connectStore(inMemoryPage(createMasterStore()).bridge)

/** The teacher starts a meeting; the result answers it for the service. */
function press() {
  // The promise's executor runs at once, so `answer` is already the resolving function when it is
  // returned. Each press queues a reply of its own, which lets the test answer the starts in any
  // order.
  let answer = () => {}
  const reply = new Promise(resolve => (answer = () => resolve({ ok: true, data: { provider: 2 } })))
  vi.mocked(callService).mockReturnValueOnce(reply as never)
  lessonCommand('enableInteractive')!()
  return answer
}

it('has the meeting on air that the service has, however late it answers the start', async () => {
  useStore().dispatch('setLesson', { lessonId: 5 })
  let onAir!: ReturnType<typeof provideOnAir>
  const page = mount({
    setup() {
      onAir = provideOnAir({ onLeave() {} })
      useMeetingStart()
      return () => null
    },
  })
  onTestFinished(() => page.unmount())

  // Two starts overlap: the first is given up unanswered, the second is answered immediately and
  // goes on air. The late first answer then concerns the meeting that is already running, so it
  // must not end it.
  const answerFirst = press()
  // The window was closed to the background, and the teacher is back before the answer.
  onAir.end('starting meeting')
  press()()
  await vi.waitFor(() => expect(onAir.current).toBe('meeting'))
  answerFirst()
  // Gives the late answer time to run its course; without the wait, the check below could pass too
  // early.
  await vi.dynamicImportSettled()
  expect(requestEndInteractive).not.toHaveBeenCalled()

  onAir.end('meeting')
  // This start is never answered. The `hello` must complete it in place of the reply.
  press()
  // The connection was lost with the reply.
  void handlers.hello!({ op: 'hello', interactive: true })
  await vi.waitFor(() => expect(onAir.current).toBe('meeting'))

  onAir.end('meeting')
  // Here the teacher has given up the meeting and gone on to a live. The late answer reports a
  // meeting that nobody wants any more, so it has to be ended at the service, and the live's start
  // must remain untouched.
  const answerLast = press()
  onAir.end('starting meeting')
  onAir.start('live')
  answerLast()
  await vi.waitFor(() => expect(requestEndInteractive).toHaveBeenCalledOnce())
  expect(onAir.current).toBe('starting live')
})
