// @vitest-environment jsdom
import { connectStore, useStore } from '@/store'
import { inMemoryPage } from '@/store/in-memory'
import { createMasterStore } from '@/store/master'
import { expect, it, onTestFinished, vi } from 'vitest'
import { effectScope } from 'vue'
import { useReactions } from './use-reactions'

it('keeps the three latest reactions of the current slide until they stop rising', async () => {
  const master = createMasterStore()
  master.dispatch('setLesson', { lessonId: 1, sid: 7 })
  await connectStore(inMemoryPage(master).bridge)
  const { state, dispatch } = useStore()
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  // The slide id is a string here while the lesson's `sid` is a number, and the two must still
  // match.
  const react = (emoji: number, count: number, slideid = '7') =>
    dispatch('setEmoji', { slideid, emoji, count })

  // This one is six seconds old when the list is created, past the lifetime of five, so it is left
  // out.
  react(4, 9)
  vi.advanceTimersByTime(6000)
  react(0, 1)
  const list = effectScope().run(useReactions)!
  const rows = () =>
    list.value.map(({ emoji, count, status }) => `${emoji}×${count}${status === 3 ? '!' : ''}`)
  expect(rows()).toEqual(['0×1'])

  // Emojis 1, 3 and 5 join 0, which makes four, so 0 drops out. The repeated 3 keeps its place and
  // is marked as bumped.
  react(1, 5)
  react(1, 4) // late
  react(2, 1, '8') // another slide
  react(3, 1)
  react(5, 1)
  react(3, 2)
  expect(rows()).toEqual(['1×5', '3×2!', '5×1'])

  // The sweep at 5000 ms removes 1 and 3. Emoji 5 was renewed at 4000, so it stays until the sweep
  // at 10000, and the flag is cleared 100 ms later.
  vi.advanceTimersByTime(4000)
  react(5, 2)
  vi.advanceTimersByTime(1100)
  expect([rows(), state.visibleEmoji]).toEqual([['5×2'], true])
  vi.advanceTimersByTime(5000)
  expect([rows(), state.visibleEmoji]).toEqual([[], false])
})
