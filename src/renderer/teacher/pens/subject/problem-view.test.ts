// @vitest-environment jsdom
import { connectStore } from '@/store'
import { inMemoryPage } from '@/store/in-memory'
import { createMasterStore } from '@/store/master'
import { beforeEach, expect, it } from 'vitest'
import { useProblemView } from './problem-view'
import { mergeMembers } from './use-all-members'

const { dispatch } = await connectStore(inMemoryPage(createMasterStore()).bridge)
/**
 * The names are equal on purpose, so only the `uid` can tell the members apart.
 */
const members = [1, 2, 3, 4].map(uid => ({ uid, name: '王伟' }))
const { shownMembers, controlMember, ...view } = useProblemView()
const shown = () => [shownMembers.value.map(({ uid }) => uid), controlMember.value?.uid]

let problemId = 0
// The view is looked up by problem id, so a new id keeps one test's layout and compared members
// out of the next.
beforeEach(() => {
  dispatch('device/setProblemId', ++problemId)
  dispatch('device/setAllMembers', members)
})

it('lists each student once, those with a pen first', () => {
  // `identityId` 2 wins over `id` 9 and repeats the pen user '2', role 1 is no student, and '1'
  // repeats 1.
  const listed = [{ id: 1 }, { id: 9, identityId: 2, role: 5 }, { id: 3, role: 1 }, { id: 4 }, { id: '1' }]
  expect(mergeMembers([{ uid: '2', penSerial: 'p' }], listed)).toMatchObject([
    { uid: '2', penSerial: 'p' },
    { uid: 1, penSerial: null },
    { uid: 4 },
  ])
})

it('pages by a screenful and stops at both ends', () => {
  view.setLayout([1, 2])
  // Index 3 is the last member, so `next` has nowhere to go. `prev` then steps back two to index
  // 1, and from there stops at 0 instead of -1.
  view.browseFrom(3)
  view.next()
  expect([...shown(), view.hasNext.value]).toEqual([[4], 4, false])
  view.prev()
  expect(shown()).toEqual([[2, 3], 2])
  view.prev()
  expect(shown()).toEqual([[1, 2], 1])
})

it('compares namesakes by id, as many as there are cells, and follows a pen that connects later', () => {
  dispatch('device/setEnableCompare', true)
  view.setLayout([2, 2])
  // Four members fill the 2 by 2 grid in the order 4, 1, 2, 3. Toggling '4' as text removes the
  // first, and control passes to 1.
  for (const index of [3, 0, 1, 2]) view.toggleCompared(members[index]!)
  view.toggleCompared({ uid: '4' })
  expect(shown()).toEqual([[1, 2, 3], 1])
  // Two cells keep only the first two compared members, so there is no room for a third.
  view.setLayout([1, 2])
  expect([view.toggleCompared(members[3]!), ...shown()]).toEqual([false, [1, 2], 1])

  // The compared record of 2 was stored without a pen. The grid keeps its own order but takes the
  // newer record from `allMembers`.
  dispatch('device/setAllMembers', [{ uid: 2, penSerial: 'p' }, members[0]!])
  expect(shownMembers.value[1]).toMatchObject({ penSerial: 'p' })
})
