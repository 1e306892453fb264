/*
 * Checks the director scheme calls over HTTP, from the caller's side. `teacher` signs a person in
 * and adds the common path, so that a test reads as a series of calls by name. The tests lean on
 * the seeded data, above all on one scheme that is linked to a classroom with a second teacher.
 */
import type {
  DirectorProgram,
  DirectorSlide,
  DirectorTemplate,
  ProgramSummary,
} from '@/shared/records/director'
import { expect, it } from 'vitest'
import { running, signedIn, useService } from '../../test-service'

useService()

/**
 * Works for a student too, as the last test shows.
 */
async function teacher(name: string) {
  const caller = await signedIn(name)
  // `get` unwraps the data, while `post` hands back the whole answer, because some tests look at
  // its `code`.
  const get = async <Data>(path: string) => (await caller.get<Data>(`/api/v3/live/caster/${path}`)).data
  const post = (path: string, body: object) =>
    caller.post<{ liveCasterId: number; slideId: number }>(`/api/v3/live/caster/${path}`, body)
  return {
    get,
    post,
    list: () => get<ProgramSummary[]>('list'),
    detail: (id: number) => get<DirectorProgram>(`detail?liveCasterId=${id}`),
  }
}

it('serves every picture that a template names', async () => {
  const lin = await teacher('林晓燕')
  for (const { templateId } of await lin.get<DirectorTemplate[]>('templates')) {
    const template = await lin.get<DirectorTemplate>(`template-detail?templateId=${templateId}`)
    for (const address of new Set(JSON.stringify(template).match(/(?<=https:\/\/)[^"]+/g))) {
      expect((await fetch(`${running.address}/_host/${address}`)).status, address).toBe(200)
    }
  }
})

it('replaces, merges, adds and deletes slides, and leaves a copy alone', async () => {
  const lin = await teacher('林晓燕')
  const { liveCasterId } = (await lin.post('create', { templateId: 2 })).data
  // Made before any slide changes, so the nine slides it still has at the end show that it shares
  // none with the original.
  const copyId = (await lin.post('copy', { liveCasterId })).data.liveCasterId
  const [first, second] = (await lin.detail(liveCasterId)).slides as [DirectorSlide, DirectorSlide]
  const change = async (path: string, fields: object) => {
    await lin.post(path, { liveCasterId, ...fields })
    return (await lin.detail(liveCasterId)).slides.map(({ index, title }) => `${index} ${title}`)
  }

  // `first` goes in twice: once without its id, as a new slide, and once as itself. The known
  // slides must keep their ids, and the new one must get a number.
  const slides = [second, { ...first, id: undefined, title: 'new' }, first]
  expect(await change('update', { updateType: 'all', slides })).toEqual(['1 全屏', '2 new', '3 标题页'])
  const ids = (await lin.detail(liveCasterId)).slides.map(({ id }) => id)
  expect(ids).toEqual([second.id, expect.any(Number), first.id])

  // Index 4 sorts this slide behind the other two, at 2 and 3, and renumbering then makes it 3.
  const moved = [{ ...second, index: 4, title: 'last' }]
  expect(await change('update', { slides: moved })).toEqual(['1 new', '2 标题页', '3 last'])
  const slide = { ...first, index: 1, title: 'copy' }
  expect(await change('add-slide', { slide })).toEqual(['1 copy', '2 new', '3 标题页', '4 last'])
  // The slide `copy` was made from `first` but got its own id, so it stays. The id is sent as a
  // string to show that its type does not matter.
  expect(await change('delete-slides', { slideIds: [String(first.id)] })).toEqual([
    '1 copy',
    '2 new',
    '3 last',
  ])
  expect((await lin.detail(copyId)).slides).toHaveLength(9)
})

it('shares a linked scheme with the classroom’s teachers, but only its creator deletes or unlinks it', async () => {
  const [lin, chen, student] = await Promise.all([teacher('林晓燕'), teacher('陈志远'), teacher('王梓涵')])
  const { liveCasterId } = (await lin.list())[0]!
  expect(await student.detail(liveCasterId)).toBeNull()
  // The scheme is open to this teacher, so the code comes from the check for the creator.
  expect((await lin.post('delete', { liveCasterId })).code).toBe(50073)
  expect((await lin.post('unbind-classroom', { liveCasterId })).code).toBe(50073)

  // Unlinking comes before deleting, which would empty the other teacher's list too and so prove
  // nothing about the link.
  await chen.post('unbind-classroom', { liveCasterId })
  expect(await lin.list()).toEqual([])
  await chen.post('delete', { liveCasterId })
  expect(await chen.list()).toEqual([])
})
