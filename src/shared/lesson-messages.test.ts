/*
 * Feeds frames to the parser as JSON text, the way the socket delivers them, and checks both sides
 * of its tolerance: what is refused, with the path of the offending field, and what is converted
 * or dropped.
 */
import { expect, it } from 'vitest'
import { parseIncoming } from './lesson-messages'

const parse = (message: unknown) => parseIncoming(JSON.stringify(message), 5)

// "constructor" and "__proto__" exist on every plain object by inheritance, so they catch a lookup
// that doesn't insist on own keys.
it.each([
  [[], 'frame is not an object'],
  [{ op: 'constructor' }, 'unknown op'],
  [{ op: 'forcequit', lessonid: 6 }, 'another lesson'],
  [{ op: 'forcequit', lessonid: [5] }, 'frame.lessonid'],
  [{ op: 'signin', uid: '' }, 'signin.uid'],
  [{ op: 'signin', uid: 1, name: {} }, 'signin.name'],
  [{ op: 'changedevice', uid: 1, type: '__proto__', value: true }, 'changedevice.type'],
  [{ op: 'unlockproblem', problem: { prob: 1, dt: 2 } }, 'unlockproblem.problem.limit'],
  [{ op: 'calledlist', calledlist: [{ uid: 1 }, null] }, 'calledlist.calledlist[1]'],
])('rejects %j', (message, reason) => {
  expect(() => parse(message)).toThrow(reason)
})

it('does not quote a broken frame, which may hold a token', () => {
  // Anchored at both ends, so any text added to the message fails the test.
  expect(() => parseIncoming('{"auth":secret}', 5)).toThrow(/^frame is not JSON$/)
})

it('accepts ids as text, flags as numbers and nulls for optional fields, and keeps unlisted fields', () => {
  const message = { op: 'hello', lessonid: '5', danmu: 1, tencentInteractive: null, extra: [1] }
  // Strict equality also rejects keys set to undefined, so the null field has to be gone
  // altogether.
  expect(parse(message)).toStrictEqual({ op: 'hello', lessonid: '5', danmu: true, extra: [1] })
})

it('accepts "" for an optional id, a version as text, and a pushed entry without its type', () => {
  const hello = parse({ op: 'hello', presentation: '', liveid: '', addinversion: '5.1' })
  // The empty `presentation` is dropped, but `liveid` keeps its empty string because its shape
  // allows one.
  expect(hello).toStrictEqual({ op: 'hello', liveid: '', addinversion: 5.1 })
  const event = { title: '下课啦！', dt: 1 }
  expect(parse({ op: 'lessonfinished', event })).toMatchObject({ event })
})
