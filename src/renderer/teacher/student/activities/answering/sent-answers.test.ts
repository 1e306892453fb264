// @vitest-environment jsdom
import 'fake-indexeddb/auto'
import { Dexie } from 'dexie'
import { beforeEach, expect, it, vi } from 'vitest'
import { effectScope } from 'vue'
import type { Owner } from './sent-answers'

/**
 * Checks which submitted answers survive a restart, with a fake IndexedDB beneath the real store.
 * Each `open` stands for a new start of the program by one owner, and `submit` adds an answer
 * within such a start. What one start has written shows only through the next `open`.
 */
const answer = (label: string) => ({ problemId: 7, problemType: 1 as const, dt: Date.now(), result: [label] })

/** As a lesson page has them after a restart. */
async function open(owner: Owner) {
  // The module reads the disk once, in a top-level await on import. Without the reset, a second
  // import would return the same instance with its earlier read.
  vi.resetModules()
  const { useSentAnswers } = await import('./sent-answers')
  return effectScope().run(() => useSentAnswers(() => owner))!
}
const submit = async (owner: Owner, label: string) =>
  (await open(owner)).add({ ...answer(label), ...owner, state: 'sending', retry_times: 0 })

const me = { lessonId: 'a', userId: 1 }
const others = [
  { lessonId: 'b', userId: 1 },
  { lessonId: 'a', userId: 2 },
]

beforeEach(() => void (Dexie.dependencies.indexedDB = new IDBFactory()))

it("keeps a user's newest answer to each problem, and leaves the others' alone", async () => {
  await submit(me, 'A')
  await submit(me, 'B')
  for (const other of others) await submit(other, 'C')
  const { own, answerTo, remove } = await open(me)
  expect(own.value).toMatchObject([{ result: ['B'] }])
  // The answer holds the number 7, so ids have to match across types here.
  remove(answerTo('7'))
  for (const [owner, count] of [[me, 0] as const, ...others.map(other => [other, 1] as const)])
    expect((await open(owner)).own.value).toHaveLength(count)
})

it('takes over what older versions have in local storage', async () => {
  localStorage.setItem('answer_problem', JSON.stringify([{ ...answer('A'), ...me, retry_times: 1 }]))
  expect((await open(me)).own.value).toMatchObject([{ result: ['A'], state: 'sending' }])
  const { answerTo, remove } = await open(me)
  remove(answerTo(7))
  expect((await open(me)).own.value).toEqual([])
})

it('keeps a refused answer only as long as the page is open', async () => {
  await submit(me, 'A')
  const { own, answerTo } = await open(me)
  // The deep, synchronous watcher writes the list without this answer at once, while `own` still
  // has it.
  answerTo(7)!.state = 'refused'
  expect(own.value).toHaveLength(1)
  expect((await open(me)).own.value).toEqual([])
})
