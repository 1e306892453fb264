// @vitest-environment jsdom
import type { DirectorShape } from '@/shared/records/director'
import { expect, it } from 'vitest'
import { assignSpeakers, inSpeakingOrder, mapFrames } from './frame-mapping'

const shape = (id: string, more: Partial<DirectorShape>): DirectorShape => ({
  ...{ id, type: 'shape', left: 0, top: 0, width: 10, height: 10 },
  ...more,
})
const me = 9

// Ids are mixed numbers and strings on purpose, since both forms must match. The untagged share
// frame must stay out of every result.
it('gives automatic frames to speakers who have none, and moves nobody who keeps speaking', () => {
  const shapes = [
    shape('a', { use: 'user' }),
    shape('fixed', { use: 'user', tags: { type: 'user', uid: 7 } }),
    shape('in share', { use: 'share', tags: { type: 'user', uid: '8' } }),
    shape('share', { use: 'share' }),
    shape('b', { use: 'user', tags: null }),
  ]
  // In the first step 7 and 8 have frames of their own and 9 is the user, so only 1 is placed.
  // Then 1 keeps its frame although listed last, and 3 waits until 1 stops.
  const steps = [
    { speakers: ['7', 8, me, 1], expected: { a: '1' } },
    { speakers: [2, 3, 1], expected: { a: '1', b: '2' } },
    { speakers: [2, 3], expected: { a: '3', b: '2' } },
    { speakers: [2], expected: { b: '2' } },
    { speakers: [], expected: {} },
  ]
  let assignments
  for (const { speakers, expected } of steps) {
    // Each result is passed into the next call, as that is how a speaker's earlier frame is known.
    assignments = assignSpeakers(shapes, speakers, me, assignments)
    expect(Object.fromEntries(assignments)).toEqual(expected)
  }
})

it('lists speakers in the order in which they began, whatever their order in the meeting', () => {
  // Speaker 3 leads while the microphone stays on, loses the place in the fourth step and rejoins
  // at the end in the fifth.
  const steps = [
    { speaking: [3], expected: [3] },
    { speaking: [1, 3], expected: [3, 1] },
    { speaking: [1, 2, 3], expected: [3, 1, 2] },
    { speaking: [1, 2], expected: [1, 2] },
    { speaking: [1, 2, 3], expected: [1, 2, 3] },
  ]
  let active: { id: number | string }[] = []
  for (const { speaking, expected } of steps) {
    const speakers = [1, 2, 3].map(id => ({ id, audio: speaking.includes(id) }))
    active = inSpeakingOrder(speakers, active)
    expect(active.map(({ id }) => id)).toEqual(expected)
  }
})

it.for([
  { frame: 'an automatic frame', tags: null, expected: ['<p><b></b></p>', '<p></p>'] },
  {
    frame: 'a guest’s frame',
    tags: { type: 'user', uid: 7 } as const,
    expected: ['<p><b>A &amp; B</b></p>', '<p></p>'],
  },
])('blanks the captions that say nothing about the person in $frame', ({ tags, expected }) => {
  // An undone field is blanked in both cases, a done one only where the frame is automatic.
  const fields: DirectorShape['fields'] = [
    { field: 'name', shapeId: 'name', language: 'zh', done: true },
    { field: 'university', shapeId: 'school', language: 'zh', done: false },
  ]
  // The captions are found from the frame through its association to the panel, whose fields name
  // them by shapeId.
  const shapes = [
    shape('name', { type: 'text', content: '<p><b>A &amp; B</b></p>' }),
    shape('school', { type: 'text', content: '<p>学校</p>' }),
    shape('panel', { fields, association: 'frame' }),
    shape('frame', { use: 'user', tags, association: 'panel' }),
  ]
  const before = structuredClone(shapes)
  const [name, school] = mapFrames(shapes, new Map())
  expect([name?.content, school?.content]).toEqual(expected)
  // Blanking must work on copies, because the shapes passed in belong to the scheme.
  expect(shapes).toEqual(before)
})
