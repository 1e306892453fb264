// @vitest-environment jsdom
import type { OutgoingMessage } from '@/shared/lesson-messages'
import { connectStore, useStore } from '@/store'
import { inMemoryPage } from '@/store/in-memory'
import { createMasterStore } from '@/store/master'
import { mount } from '@vue/test-utils'
import { expect, it, vi } from 'vitest'
import { useLessonSocket } from './use-lesson-socket'

vi.mock('@/renderer/common/bridge', () => ({ bridge: {} }))
// `sendMsg` calls this after each frame, and jsdom has no such function, so without the stub the
// first send would throw. The callback is never run, so sent frames aren't logged here.
vi.stubGlobal('requestIdleCallback', () => {})

/**
 * Takes the place of `WebSocket`, so `OPEN` must exist here too: `sendMsg` compares `readyState`
 * with it. A line never opens by itself; a test sets `readyState`.
 */
class Line {
  static readonly OPEN = 1
  static last: Line
  readyState = 0
  sent: OutgoingMessage[] = []
  onmessage = (_event: { data: string }) => {}
  constructor(readonly address: string) {
    Line.last = this
  }
  send = (frame: string) => this.sent.push(JSON.parse(frame))
  close = () => {}
}
vi.stubGlobal('WebSocket', Line)

await connectStore(inMemoryPage(createMasterStore()).bridge)
const { dispatch } = useStore()

const signin = vi.fn()
/**
 * All tests share this page, so their order counts: the last one unmounts it. The handler that
 * throws is registered first, to show that the second still gets the message.
 */
const page = mount({
  setup() {
    const { initws, onMessages } = useLessonSocket({ onOpen: () => {} })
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

const beat = (lessonid: number): OutgoingMessage => ({ op: 'xintiao', lessonid })

it('sends every message once, also two of the same moment, and none later that found no connection', () => {
  dispatch('setSocketMsg', beat(1))
  Line.last.readyState = Line.OPEN
  dispatch('setSocketMsg', beat(2))
  dispatch('setSocketMsg', beat(3))
  expect(Line.last.sent).toEqual([beat(2), beat(3)])
})

it('hands a message to everybody who wants it, whatever else comes and whoever fails', () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  vi.spyOn(console, 'log').mockImplementation(() => {})
  // The first two groups fail in `parse`: broken JSON, then values without a string `op`.
  // "toString" is only inherited by the handlers, so `Object.hasOwn` finds no taker.
  for (const data of ['{', 'null', '{}', '{"op":"toString"}', '{"op":"signin","uid":7}']) {
    Line.last.onmessage({ data })
  }
  expect(signin.mock.calls).toEqual([[{ op: 'signin', uid: 7 }]])
})

it('replaces the line when the network is back, for it may be dead, and never once the page is left', () => {
  const comesBack = () => {
    const before = Line.last
    window.dispatchEvent(new Event('online'))
    return Line.last !== before
  }
  expect(comesBack()).toBe(true)
  page.unmount()
  // `closews` has emptied `socket` by now, so no new line is made.
  expect(comesBack()).toBe(false)
})
