/*
 * Saves parts of a template in several steps, reads the merged result back and checks that another
 * teacher still has the defaults.
 */
import { expect, it } from 'vitest'
import { signedIn, useService } from '../../test-service'

useService()

const path = '/api/v3/lesson/live/config'

it("merges what a teacher saves into that teacher's template alone", async () => {
  const teacher = await signedIn('陈志远')
  const [first, second] = [1, 2].map(index => ({ index, shapes: [] }))
  await teacher.post(path, { videoQuality: 3, layout: { 1: first }, recordMode: 1 })
  await teacher.post(path, { videoQuality: 2, layout: { 2: second }, recordMode: 2, background: 'hills' })
  await teacher.post(path, { videoAutoHidden: true })
  // The refused save must leave the quality at 2, which the next read confirms.
  expect(await teacher.post(path, { videoQuality: 4 })).toMatchObject({ code: 400 })

  expect((await teacher.get(path)).data).toEqual({
    videoQuality: 2,
    videoAutoHidden: true,
    background: 'hills',
    recordMode: '2',
    layout: { 1: first, 2: second },
  })

  // Sending a layout without a background removes the stored one, whereas the save of
  // videoAutoHidden alone kept it.
  await teacher.post(path, { layout: { 2: second }, recordMode: 2 }) // the own background was deleted
  expect((await teacher.get(path)).data).not.toHaveProperty('background')

  const colleague = await signedIn('林晓燕')
  expect((await colleague.get(path)).data).toEqual({ videoQuality: 1, videoAutoHidden: false, layout: {} })
})
