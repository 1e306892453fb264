// @vitest-environment jsdom
import { connectStore, useStore } from '@/store'
import { inMemoryPage } from '@/store/in-memory'
import { createMasterStore } from '@/store/master'
import { expect, it } from 'vitest'
import { changeLesson } from './change-lesson'

it('keeps both of two changes that are made before the first has come back', async () => {
  await connectStore(inMemoryPage(createMasterStore()).bridge)
  const { state, dispatch } = useStore()
  // Without a lesson in the store, a change must not create one from its fields.
  await changeLesson({ si: 1 })
  expect(state.lesson).toBeNull()

  dispatch('setLesson', { lessonId: 7 })
  await expect.poll(() => state.lesson).not.toBeNull()
  // Both calls start before either is awaited. If each wrote back a whole lesson, the later would
  // undo the earlier.
  await Promise.all([changeLesson({ si: 2 }), changeLesson({ qrImage: 'new' })])
  expect(state.lesson).toEqual({ lessonId: 7, si: 2, qrImage: 'new' })
})
