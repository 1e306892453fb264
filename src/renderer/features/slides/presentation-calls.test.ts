// @vitest-environment jsdom
import { callService } from '@/renderer/common/call-service'
import { SlideStatus } from '@/shared/constants'
import type { Presentation, Slide } from '@/shared/records/presentation'
import { connectStore, useStore } from '@/store'
import { inMemoryPage } from '@/store/in-memory'
import { createMasterStore } from '@/store/master'
import { expect, it, vi } from 'vitest'
import { changeSlides, getPresentation, type SlideChange } from './presentation-calls'

vi.mock('@/renderer/common/call-service')
const master = createMasterStore()
await connectStore(inMemoryPage(master).bridge)

it('gives added slides their ids by position, and only when the service accepts the change', async () => {
  const slide = (key: string, fields?: Partial<Slide>): Slide => ({
    key,
    status: SlideStatus.UPLOADED,
    ...fields,
  })
  // Two slides share the key 'a', so a match by key instead of by position would give one of them
  // the wrong id. The second has a problem, whose `problemId` must follow the slide's id.
  const added = [slide('a'), slide('a', { problem: {} }), slide('c')]
  const presentation: Presentation = { id: '7', slides: added }
  const changes: SlideChange[] = [
    { op: 'delete', data: ['1'] },
    { op: 'add', prevId: 0, data: added.slice(0, 2) },
    { op: 'add', prevId: '2', data: added.slice(2) },
  ]

  vi.mocked(callService).mockResolvedValueOnce({ ok: false, message: 'refused' } as never)
  expect(await changeSlides(presentation, changes)).toBe(false)
  expect(added.filter(({ id }) => id)).toEqual([])

  // The reply has one entry for each change. The empty one for the delete keeps the adds at
  // positions 1 and 2, where `changeSlides` looks for their ids.
  const data = [{}, { prevId: 0, data: ['11', '12'] }, { prevId: '2', data: ['13'] }]
  vi.mocked(callService).mockResolvedValueOnce({ ok: true, data } as never)
  expect(await changeSlides(presentation, changes)).toBe(true)
  expect(added.map(({ id }) => id)).toEqual(['11', '12', '13'])
  expect(added[1]).toMatchObject({ status: SlideStatus.UPDATEPRESENTATION, problem: { problemId: '12' } })
})

it('keeps the newer record of a presentation when the replies come in another order, and no other one', async () => {
  const { state, dispatch } = useStore()
  dispatch('setPresentation', { id: 7, slides: [] })
  // Each request leaves its resolver here in call order, so the test decides which reply comes
  // first.
  const answers: ((title: string) => void)[] = []
  vi.mocked(callService).mockImplementation(
    () =>
      new Promise(resolve =>
        answers.push(title => resolve({ ok: true, data: { title, slides: [] } } as never)),
      ) as never,
  )
  const calls = [1, 2].map(() => getPresentation('7'))
  answers[1]!('new')
  await calls[1]
  // This reply belongs to request 1, while `shown` is 2 already, so it is dropped though its id
  // matches.
  answers[0]!('old')
  await calls[0]
  expect(state.presentation?.title).toBe('new')

  // As request 3 this is the newest, so only its id, 8 against the store's 7, keeps the reply out.
  const call = getPresentation('8')
  answers[2]!('other')
  await call
  expect(state.presentation?.title).toBe('new')
})
