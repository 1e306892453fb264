/*
 * Drives the queue of macros by hand: the mocked runner records each macro in `started` and leaves
 * it running until the test ends or fails it. What starts next, and when, shows how calls wait,
 * replace each other and are repeated. The tests depend on their order, since `lumo`, its store
 * and the script module's state are shared: the last two use the store that the second one
 * creates.
 */
import { setImmediate as nextTurn } from 'node:timers/promises'
import { Roles } from '@/shared/constants'
import { createMasterStore } from '@/store/master'
import { expect, it, onTestFinished, vi } from 'vitest'
import { AddinLink, createLumo, lumo, type Lumo } from '../lumo'
import { sayHello } from './hello'
import { powerPointScript } from './power-point-script'

/**
 * What PowerPoint answers when it is asked for its number of open presentations.
 */
const powerPoint = vi.hoisted(() => ({ presentations: 1 }))
const started = vi.hoisted((): { macro: string; end: () => void; fail: (reason?: string) => void }[] => [])
vi.mock('../platform/run', () => ({
  runWithInput: (script: string) =>
    new Promise((resolve, reject) => {
      // Answered at once and not recorded, so the indexes into `started` count macros only.
      if (script.includes('count of presentations')) return resolve(String(powerPoint.presentations))
      // Keeps the name and the raw parameters, for instance 'NavToSlide 2'. Without parameters the
      // second group is undefined and joins as nothing, which leaves a trailing space:
      // 'UpdateLesson '.
      const macro = /macro name "(\w+)"(?: list of parameters \{(.*)\})?/.exec(script)!.slice(1).join(' ')
      started.push({
        macro,
        end: () => resolve(''),
        fail: stderr => reject(Object.assign(new Error(), { stderr })),
      })
    }),
}))

// Fake timers do not reach this module's own.
vi.mock('node:timers/promises', async original => ({
  ...(await original<object>()),
  // The global `setTimeout` is looked up at each call, so it is the fake one while a test uses
  // fake timers. `setImmediate` stays real for `nextTurn`.
  setTimeout: (milliseconds: number) => new Promise(done => setTimeout(done, milliseconds)),
}))

it('lets a later call of a macro wait for the earlier ones, also if they fail, but not for other macros', async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  const macros = () => started.map(({ macro }) => macro)
  for (const cards of ['first', 'second', 'third']) powerPointScript.macro('InsertCards', [cards])
  powerPointScript.macro('NavToSlide', [2])
  await nextTurn()
  expect(macros()).toEqual(['InsertCards "first"', 'NavToSlide 2'])
  // Index 0 is the first card and 1 is NavToSlide, so the second card will start at index 2.
  started[0]!.fail()
  await nextTurn()
  expect(macros().slice(2)).toEqual(['InsertCards "second"'])
  started[2]!.end()
  await nextTurn()
  expect(macros().slice(3)).toEqual(['InsertCards "third"'])
})

it('has the teacher told once that macOS forbids to control PowerPoint', async () => {
  started.length = 0
  const store = createMasterStore()
  createLumo({ from: undefined, store, main: {} as Lumo['main'], addinQueue: [] })
  lumo.isReady = true
  const told = vi.fn()
  store.subscribe(({ type, payload }) => type === 'setMacAddinMsg' && told(payload))
  for (const macro of ['UpdateLang', 'Xintiao']) powerPointScript.macro(macro)
  await nextTurn()
  // Both macros are refused, yet a single message is expected.
  for (const { fail } of started) fail('Not authorized to send Apple events to Microsoft PowerPoint. (-1743)')
  await nextTurn()
  expect(told.mock.calls).toEqual([[{ op: 'permissionrefused', permission: 'automation' }]])
})

it('changes a problem in the order of the edits, and skips texts that are out of date', async () => {
  started.length = 0
  const edits: [string, (string | number)[]][] = [
    ['SetBlankAnswer', [1, 2, 'a']],
    ['SetBlankAnswer', [1, 2, 'ab']],
    ['SetBlankAnswer', [1, 2, 'abc']],
    ['SetBlankAnswer', [1, 3, 'abc']],
    ['DeleteBlankAnswer', [1, 2]],
    ['DeleteBlankAnswer', [1, 2]],
    ['SetProblem', ['saved']],
  ]
  for (const edit of edits) {
    powerPointScript.macro(...edit)
    // Gives the first edit time to start, so 'a' is already running when the newer texts come.
    await nextTurn()
  }
  // `started` grows while this runs, because ending one macro lets the next begin. The length is
  // therefore read anew each time.
  for (let n = 0; n < started.length; n++) {
    started[n]!.end()
    await nextTurn()
  }
  // Seven edits give six runs: 'ab' was still waiting when 'abc' came for the same blank and
  // answer. Answer 3 is another text, and two equal deletions are two edits, so these all stay.
  expect(started.map(({ macro }) => macro)).toEqual([
    'SetBlankAnswer 1, 2, "a"',
    'SetBlankAnswer 1, 2, "abc"',
    'SetBlankAnswer 1, 3, "abc"',
    'DeleteBlankAnswer 1, 2',
    'DeleteBlankAnswer 1, 2',
    'SetProblem "saved"',
  ])
})

it('repeats what the lesson needs until PowerPoint takes it, or a newer call replaces it', async () => {
  started.length = 0
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  lumo.addin = AddinLink.LINKED
  lumo.store.dispatch('setRole', Roles.TEACHER)
  lumo.store.dispatch('setLesson', { lessonId: 1400 })
  const told = vi.fn()
  lumo.store.subscribe(({ type, payload }) => type === 'setMacAddinMsg' && told(payload))
  // Fails the latest run, then lets enough time pass for a repetition to start.
  const fail = async () => {
    started.at(-1)!.fail('PowerPoint got an error: busy')
    await vi.advanceTimersByTimeAsync(15_000)
  }
  powerPointScript.macro('UpdateLesson', ['lesson'])
  await vi.advanceTimersByTimeAsync(0)
  for (let failures = 0; failures < 6; failures++) await fail()
  // The first run and one repetition for each of six failures. The seventh is still running, and
  // the teacher has been told once.
  expect(started.map(({ macro }) => macro)).toEqual(Array(7).fill('UpdateLesson "lesson"'))
  expect(told.mock.calls).toEqual([[{ op: 'powerpointbusy' }]])

  // Comes while the seventh run is open. When that fails, this call starts in its place, and after
  // its success a minute passes without another run.
  powerPointScript.macro('UpdateLesson', [])
  await fail()
  expect(started.slice(7).map(({ macro }) => macro)).toEqual(['UpdateLesson '])
  started.at(-1)!.end()
  await vi.advanceTimersByTimeAsync(60_000)
  expect(started).toHaveLength(8)

  // A hello that is repeated, or has waited for another, names the lesson that has begun meanwhile.
  sayHello()
  sayHello()
  await vi.advanceTimersByTimeAsync(0)
  // The first hello has started with lesson 1400 and the second is waiting. Both later runs name
  // 1456, so the lesson is read when a run starts, not when it is requested.
  lumo.store.dispatch('setLesson', { lessonId: 1456 })
  await fail()
  await fail()
  expect(started.slice(8).map(({ macro }) => macro.includes('1456'))).toEqual([false, true, true])
})

it('ends what can never succeed, and does not blame PowerPoint for it', async () => {
  started.length = 0
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const told = vi.fn()
  lumo.store.subscribe(({ type, payload }) => type === 'setMacAddinMsg' && told(payload))
  // Returns how often the macro was started: 1 if it was given up after its first failure, 7 if
  // each of six failures led to a repetition. After giving up, the further `fail()` calls hit a
  // settled promise and do nothing.
  const call = async (...macro: Parameters<typeof powerPointScript.macro>) => {
    started.length = 0
    powerPointScript.macro(...macro)
    await vi.advanceTimersByTimeAsync(0)
    for (let failures = 0; failures < 6; failures++) {
      started.at(-1)!.fail()
      await vi.advanceTimersByTimeAsync(15_000)
    }
    return started.length
  }
  lumo.addin = AddinLink.LINKED
  // The last presentation has closed. The next one needs the lesson, but nobody asks about slides.
  powerPoint.presentations = 0
  expect(await call('CheckDeletedSlides')).toBe(1)
  expect(await call('UpdateLesson', ['lesson'])).toBe(7)
  // The seventh run is still open, and would otherwise remain so during the next calls.
  started.at(-1)!.end()
  powerPoint.presentations = 1
  lumo.store.dispatch('setLesson', null)
  expect(await call('UpdateLang', ['en'])).toBe(7)
  // The add-in is switched off.
  lumo.addin = AddinLink.CLOSING
  expect(await call('UpdateUser', [])).toBe(1)
  // Covers the repeated calls too: six failures without a presentation, or without a lesson, stay
  // silent.
  expect(told).not.toHaveBeenCalled()
})
