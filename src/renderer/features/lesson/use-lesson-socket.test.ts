// @vitest-environment jsdom
import type { OutgoingMessage } from '@/shared/lesson-messages'
import { CardType, type TimelineCard } from '@/shared/records/student'
import { connectStore, useStore } from '@/store'
import { inMemoryPage } from '@/store/in-memory'
import { createMasterStore } from '@/store/master'
import { mount } from '@vue/test-utils'
import { expect, it, vi } from 'vitest'
import { nextTick, ref } from 'vue'
import { useLessonSocket } from './use-lesson-socket'

/**
 * Hoisted because vi.mock is moved above the imports, where an ordinary constant would not be
 * initialised yet.
 */
const wakeUp = vi.hoisted(() => new EventTarget())
vi.mock('@/renderer/common/bridge', () => ({
  bridge: {
    on(notice: string, listener: () => void) {
      wakeUp.addEventListener(notice, listener)
      return () => wakeUp.removeEventListener(notice, listener)
    },
  },
}))
// The socket logs sent frames from an idle callback. This one never runs it.
vi.stubGlobal('requestIdleCallback', () => {})

class FakeSocket {
  /**
   * The code under test compares readyState with WebSocket.OPEN, which it finds here once the
   * global is replaced.
   */
  static readonly OPEN = 1
  static last: FakeSocket
  /**
   * Nothing opens by itself: each test sets readyState and calls onopen or onmessage by hand.
   */
  readyState = 0
  sent: OutgoingMessage[] = []
  onopen = () => {}
  onmessage = (_event: { data: string }) => {}
  constructor(readonly address: string) {
    FakeSocket.last = this
  }
  send = (frame: string) => this.sent.push(JSON.parse(frame))
  close = () => {}
}
vi.stubGlobal('WebSocket', FakeSocket)

await connectStore(inMemoryPage(createMasterStore()).bridge)
const { dispatch } = useStore()

const signin = vi.fn()
const isTakenOver = ref(false)
/**
 * One page serves all the tests but the last, so kept messages and the accepted state carry over
 * and the tests depend on their order.
 */
const page = mount({
  setup() {
    const { initws, onMessages } = useLessonSocket({ lessonId: ref(5), isTakenOver })
    // Registered first, so that the second handler is reached only if this failure is contained.
    onMessages({
      signin() {
        throw new Error('no picture')
      },
    })
    onMessages({ signin })
    initws()
  },
  template: '<main />',
})

/**
 * A "boardclear" is kept until it can be sent, while a "xintiao" is sent at once or lost. The
 * number tells the messages of one kind apart.
 */
const clear = (localdt: number): OutgoingMessage => ({ op: 'boardclear', lessonid: 5, boardid: 1, localdt })
const beat = (lessonid: number): OutgoingMessage => ({ op: 'xintiao', lessonid })

it('sends every message once, also two of the same moment, and none later that found no connection', () => {
  dispatch('setSocketMsg', beat(1))
  FakeSocket.last.readyState = FakeSocket.OPEN
  dispatch('setSocketMsg', beat(2))
  dispatch('setSocketMsg', beat(3))
  expect(FakeSocket.last.sent).toEqual([beat(2), beat(3)])
})

it('sends what was written on the blackboard before the service has answered the hello once it has', () => {
  const socket = FakeSocket.last
  socket.sent = []
  // Closed, so the first clear has to wait. The second waits although the socket is open, because
  // no hello has come and "detectlesson" does not count as one.
  socket.readyState = 3
  dispatch('setSocketMsg', clear(1))
  socket.readyState = FakeSocket.OPEN
  dispatch('setSocketMsg', clear(2))
  socket.onmessage({ data: '{"op":"detectlesson"}' })
  expect(socket.sent).toEqual([])
  // The second hello must not send the two clears again.
  for (let time = 0; time < 2; time++) socket.onmessage({ data: '{"op":"hello"}' })
  dispatch('setSocketMsg', clear(3))
  expect(socket.sent).toEqual([clear(1), clear(2), clear(3)])
})

it('hands valid messages of this lesson to every handler, even if one fails', () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  vi.spyOn(console, 'log').mockImplementation(() => {})
  const dropped = [
    '{',
    'null',
    '{}',
    '{"op":"toString"}',
    '{"op":"signin"}',
    '{"op":"signin","uid":8,"lessonid":6}',
  ]
  // The last frame names no lesson and is still accepted, whereas the one for lesson 6 is dropped.
  for (const data of [...dropped, '{"op":"signin","uid":7}']) {
    FakeSocket.last.onmessage({ data })
  }
  expect(signin.mock.calls).toEqual([[{ op: 'signin', uid: 7 }]])
})

it('sends again what the class would miss since the service was last heard, if the connection was dead', () => {
  const replaced = FakeSocket.last
  dispatch('setSocketMsg', clear(4))
  // Hearing from the service settles clear(4), so it is not among the repeated messages below.
  // What follows stays unconfirmed when the socket is replaced.
  replaced.onmessage({ data: '{"op":"signin","uid":7}' })
  const remark: OutgoingMessage = { op: 'sendremark', lessonid: 5, prob: 1, pres: 2, sid: 3 }
  const size = { lenunit: 1, devwidth: 960, devheight: 540 } as const
  const board: OutgoingMessage = { op: 'newboard', lessonid: 5, boardid: 1, ...size, localdt: 5 }
  for (const message of [board, clear(5), beat(5), remark]) dispatch('setSocketMsg', message)
  window.dispatchEvent(new Event('online'))
  const socket = FakeSocket.last
  socket.readyState = FakeSocket.OPEN
  dispatch('setSocketMsg', clear(7))
  socket.onmessage({ data: '{"op":"hello"}' })
  expect(socket.sent).toEqual([board, clear(5), remark, clear(7)])
})

it('sends nothing to the class while it follows a colleague who has taken over, and later only what lasts', async () => {
  window.dispatchEvent(new Event('online'))
  const socket = FakeSocket.last
  socket.readyState = FakeSocket.OPEN
  socket.onmessage({ data: '{"op":"hello"}' })
  // The hello has just repeated what the previous test left unconfirmed.
  socket.sent = []
  isTakenOver.value = true
  await nextTick()
  dispatch('setSocketMsg', clear(8))
  dispatch('setSocketMsg', { op: 'callstarted', lessonid: 5, msgid: 1 })
  socket.onmessage({ data: '{"op":"hello"}' })
  expect(socket.sent).toEqual([])
  isTakenOver.value = false
  // The waiting messages are sent by a watcher, which runs only after this tick. "callstarted" was
  // dropped at once.
  await nextTick()
  expect(socket.sent).toEqual([clear(8)])
})

it('asks for a small message after a silence, and replaces the socket if none comes, later on a slow line', () => {
  // Must come before onopen, which starts the interval of 20 seconds that checks for silence.
  vi.useFakeTimers()
  window.dispatchEvent(new Event('online'))
  const socket = FakeSocket.last
  socket.readyState = FakeSocket.OPEN
  socket.onopen()
  socket.onmessage({ data: '{"op":"hello"}' })
  vi.advanceTimersByTime(40_000)
  expect(socket.sent.at(-1)).toMatchObject({ op: 'fetchtimeline' })
  // Even a frame that no handler gets resets the count of silent checks, so the next 40 seconds
  // lead to a question again and not to a new socket.
  socket.onmessage({ data: '{"op":"unheard-of"}' })
  dispatch('student/setCards', [{ type: CardType.PROBLEM, problemID: 9 }] as TimelineCard[])
  vi.advanceTimersByTime(40_000)
  expect(socket.sent.at(-1)).toMatchObject({ op: 'probleminfo', problemid: 9 })
  expect(FakeSocket.last).toBe(socket)
  // The third silent check exceeds the allowed two, which replaces the socket and raises the
  // allowance to three. The next one therefore survives 60 seconds and is given up at 80.
  vi.advanceTimersByTime(20_000)
  const next = FakeSocket.last
  expect(next).not.toBe(socket)
  next.onopen()
  vi.advanceTimersByTime(60_000)
  expect(FakeSocket.last).toBe(next)
  vi.advanceTimersByTime(20_000)
  expect(FakeSocket.last).not.toBe(next)
  vi.useRealTimers()
})

it('replaces the socket when the network is back or the computer wakes up, but not after the page was left', () => {
  const isReplaced = (target: EventTarget, event: string) => {
    const before = FakeSocket.last
    target.dispatchEvent(new Event(event))
    return FakeSocket.last !== before
  }
  const afterEach = () => [isReplaced(window, 'online'), isReplaced(wakeUp, 'system-resumed')]
  expect(afterEach()).toEqual([true, true])
  // Unmounting closes the socket and removes both listeners, so the shared page is of no use to
  // later tests.
  page.unmount()
  expect(afterEach()).toEqual([false, false])
})

it('reports an address that can not be opened instead of throwing', () => {
  const reportError = vi.fn()
  vi.stubGlobal('reportError', reportError)
  // Not an arrow function, since those can't be called with new.
  vi.stubGlobal('WebSocket', function () {
    throw new SyntaxError('invalid address')
  })
  mount({ setup: () => useLessonSocket({ lessonId: ref(5) }).initws(), template: '<main />' }).unmount()
  expect(reportError).toHaveBeenCalledOnce()
})
