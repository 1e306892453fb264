// @vitest-environment jsdom
import { eventBus } from '@/renderer/common/event-bus'
import { expect, it, onTestFinished, vi } from 'vitest'
import { effectScope } from 'vue'
import { RushStatus, useRush } from './use-rush'

/**
 * The base station below reports this student, who must then appear unchanged in `user`.
 */
const winner = { name: 'Priya Nair', avatar: '', schoolNumber: '20241001' }

/** Starts a race with a base station that reports a winner so many milliseconds after each start, or never. */
function race(winsAfter?: number) {
  // The clock starts at 0, so `heard` shows times counted from the first `start`.
  vi.useFakeTimers({ now: 0 })
  const heard: string[] = []
  const stop = eventBus.on('VOTE_RUSH', message => {
    if (message.command === 'rushsuc') return
    heard.push(`${Date.now()} ${message.command}${message.val?.isFinish ? ' finish' : ''}`)
    if (message.command !== 'rushstart' || winsAfter === undefined) return
    setTimeout(() => eventBus.emit('VOTE_RUSH', { command: 'rushsuc', val: winner }), winsAfter)
  })
  const scope = effectScope()
  onTestFinished(() => {
    stop()
    scope.stop()
    vi.useRealTimers()
  })
  const rush = scope.run(useRush)!
  rush.start()
  return { ...rush, heard, close: () => scope.stop() }
}

// Three seconds of countdown open the race at 3000. A winner at 15000 replaces the pending end at
// 33000 with one ten seconds later, at 25000.
it.for([
  { winsAfter: 12_000, user: winner, heard: ['3000 rushstart', '25000 rushend'] },
  { winsAfter: undefined, user: undefined, heard: ['3000 rushstart', '33000 rushend'] },
])('runs one race when the winner comes after $winsAfter ms', ({ winsAfter, user, heard }) => {
  const rush = race(winsAfter)
  vi.advanceTimersByTime(1500)
  // Ignored, because the status has left `init`. A second countdown begun here would move
  // `rushstart` to 4500.
  rush.start()
  vi.advanceTimersByTime(60_000)
  expect([rush.status.value, rush.user.value, rush.heard]).toEqual([RushStatus.rushend, user, heard])
})

it('does not end a new race for the last one, and starts none after closing', () => {
  const { again, close, heard } = race(1000)
  vi.advanceTimersByTime(12_000)
  // The winner came at 4000, so the old end is due at 14000. The new countdown must cancel it, or
  // `heard` would hold a plain `rushend`.
  again()
  vi.advanceTimersByTime(2500)
  // The new race would have opened at 15000.
  close()
  vi.advanceTimersByTime(60_000)
  expect(heard).toEqual(['3000 rushstart', '14500 rushend finish'])
})
