// @vitest-environment jsdom
import { request } from '@/renderer/common/request'
import { session } from '@/renderer/common/session'
import { connectStore, useStore } from '@/store'
import { inMemoryPage } from '@/store/in-memory'
import { createMasterStore } from '@/store/master'
import { mount } from '@vue/test-utils'
import { beforeEach, expect, it, vi } from 'vitest'
import { useLessonLink } from './use-lesson-link'

/**
 * Hoisted because the mock factory below runs before ordinary constants of this module are
 * initialised.
 */
const ask = vi.hoisted(() => vi.fn())
vi.mock('@/renderer/ui/use-lumo-confirm', () => ({ useOwnConfirm: () => ask }))

const { bridge } = inMemoryPage(createMasterStore())
await connectStore(bridge)
const { state, dispatch } = useStore()
// Links with `env` 0 match this index and go on to the check-in; `env` 4 leads to the question
// about switching servers.
dispatch('setServerInfo', { index: 0, name: 'Lumora', domain: 'www.lumora.example', logo: '' })

const enter = vi.fn()
const signIn = vi.fn()
// One component serves all tests, so its watcher and the store carry over from one to the next.
mount({
  setup: () => useLessonLink({ isReady: () => true, lessonId: () => 12, enter, signIn }),
  template: '<main />',
})
beforeEach(() => vi.clearAllMocks())

/** In lesson 12, a link arrives that opens another one. */
async function followLink(lessonId: string, env = 0): Promise<void> {
  session.Authorization = 'token of 12'
  // Like a real check-in, the reply replaces the session's token, which the hook then has to put
  // back.
  vi.spyOn(request, 'post').mockImplementation(async () => {
    session.Authorization = `token of ${lessonId}`
    return { code: 0, data: { lessonId, role: 5 } } as never
  })
  // The watcher reacts only to a changed value. The first two tests store the same link, so the
  // second depends on the first having reset it to null.
  dispatch('setDeepLinks', `lumora://join?env=${env}&code=AB12C`)
  // A timer fires after pending promise callbacks, which gives `join` time to get through the
  // mocked request.
  await new Promise(resolve => setTimeout(resolve))
}

it('keeps the lesson token while asking whether to leave', async () => {
  await followLink('13')
  expect(session.Authorization).toBe('token of 12')
  expect(state.deepLinks).toBeNull()
  expect(enter).not.toHaveBeenCalled()
  ask.mock.lastCall![0].confirm()
  expect(enter).toHaveBeenCalledWith(expect.objectContaining({ lessonId: '13' }))
})

it('a link to the current lesson asks nothing', async () => {
  await followLink('12')
  expect(state.deepLinks).toBeNull()
  expect(ask).not.toHaveBeenCalled()
})

it('a link to another server asks first, and is dropped on cancel', async () => {
  await followLink('13', 4)
  expect(signIn).not.toHaveBeenCalled()
  // The link has to outlast the question, since `signIn` relies on it being stored.
  expect(state.deepLinks).toBeTruthy()
  ask.mock.lastCall![0].cancel()
  await vi.waitFor(() => expect(state.deepLinks).toBeNull())
})
