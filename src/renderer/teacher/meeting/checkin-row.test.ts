/*
 * Checks how checkinRow splits the members into the latest and a stack of further check-ins, and
 * how it merges speakers into them.
 */
import type { Member } from '@/shared/records/member'
import { expect, it } from 'vitest'
import { checkinRow } from './checkin-row'

const user = { id: 500, identityId: 900, name: 'Teacher' }
const member = (id: number | string): Member & { role?: string } => ({
  id,
  uid: id,
  name: `Student ${id}`,
  joined: false,
  audio: false,
  video: false,
  active: false,
})
const ids = (list: { id: unknown }[]) => list.map(({ id }) => Number(id))

// Of 11, the six newest go to `latest` in descending order. The stack takes the next four, 2 to 5,
// in ascending order, and 1 is dropped.
it.for([
  { count: 6, latest: [6, 5, 4, 3, 2, 1], stack: [] },
  { count: 8, latest: [8, 7, 6, 5, 4, 3], stack: [1, 2] },
  { count: 11, latest: [11, 10, 9, 8, 7, 6], stack: [2, 3, 4, 5] },
])('shows the newest of $count first, and stacks up to four more', ({ count, latest, stack }) => {
  const members = Array.from({ length: count }, (_, index) => member(index + 1))
  const row = checkinRow(user, members, [])
  expect([ids(row.latest), ids(row.moreCheckins)]).toEqual([latest, stack])
})

// The user is recognised by identityId 900, given as a number and as a text, and so is missing
// from `latest`. Speaker 7 never checked in, yet comes first.
it('lays speakers over their check-ins, appends the others, and shows the user only once', () => {
  const speakers = [{ ...member('900'), video: true }, member('1'), member(7)]
  const row = checkinRow(user, [member(1), member(900), member(2)], speakers)
  expect(row.teacher.video).toBe(true)
  expect(row.latest.map(({ id, joined }) => [Number(id), joined])).toEqual([
    [7, true],
    [2, false],
    [1, true],
  ])
})
