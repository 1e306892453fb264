// @vitest-environment jsdom
import { callService } from '@/renderer/common/call-service'
import type { MessageHandlers } from '@/renderer/features/lesson/use-lesson-socket'
import { connectStore, useStore } from '@/store'
import { inMemoryPage } from '@/store/in-memory'
import { createMasterStore } from '@/store/master'
import { beforeEach, expect, it, vi } from 'vitest'
import { effectScope } from 'vue'
import { createStudentLesson } from '../student-lesson'
import { useLiveState } from './use-live-state'

/**
 * Caught by the mocked session when useLiveState registers them, so the test can play the socket's
 * messages itself.
 */
let handlers: MessageHandlers
/**
 * Hoisted because vi.mock factories are moved above the imports. The mock reads `current` at call
 * time and so gets the lesson that beforeEach has just made.
 */
const lesson = vi.hoisted(() => ({ current: {} as object }))
vi.mock('@/renderer/common/call-service')
vi.mock('@/renderer/common/api', () => ({ API: { student: {} } }))
vi.mock('@/renderer/features/lesson/lesson-session', () => ({
  useLessonSession: () => ({
    checkin: {},
    onMessages: (added: MessageHandlers) => (handlers = added),
    whileInLesson: (work: unknown) => work,
  }),
}))
vi.mock('../student-lesson', async original => ({
  ...(await original<object>()),
  useStudentLesson: () => lesson.current,
}))
await connectStore(inMemoryPage(createMasterStore()).bridge)
const { student } = useStore().state

const address = (name: string) => ({ flv: `https://play.example/${name}.flv`, hls: '' })

beforeEach(() => {
  vi.useFakeTimers()
  const scope = effectScope()
  lesson.current = createStudentLesson({ send: () => {} })
  scope.run(useLiveState)
  return () => {
    scope.stop()
    vi.useRealTimers()
  }
})

it.for([
  { name: 'has ended', change: () => handlers.endlive!({ op: 'endlive' }), url: '' },
  {
    name: 'has been replaced',
    change: () => handlers.startlive!({ op: 'startlive', liveid: 8, liveurl: address('new'), type: 2 }),
    url: address('new').flv,
  },
])('ignores the addresses of a live that $name meanwhile', async ({ change, url }) => {
  let answer = (_reply: unknown) => {}
  // Keeps the reply open, so that the change can arrive between the request and its answer.
  vi.mocked(callService).mockReturnValueOnce(new Promise(resolve => (answer = resolve)) as never)
  const hello = handlers.hello!({ op: 'hello', liveid: 7 })
  // Raises the change count that getLive noted when hello called it, which makes the reply below
  // out of date.
  void change()
  answer({ ok: true, data: { ...address('old'), type: 2 } })
  await hello
  // Lets the delayed reset of an ended live run. A late reply that got through would have
  // cancelled that reset and left the old address in the store.
  vi.advanceTimersByTime(3000)
  expect(student.liveURL).toBe(url)
})
