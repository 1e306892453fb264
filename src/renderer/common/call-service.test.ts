// @vitest-environment jsdom
import { AxiosError, CanceledError } from 'axios'
import { afterEach, expect, it, vi } from 'vitest'
import { API } from './api'
import { callService } from './call-service'
import { request } from './request'

// Puts the real `request.get` back after each test, so one row's stub cannot answer for the next.
afterEach(() => vi.restoreAllMocks())

const data = { id: 7 }
/**
 * What the refusal rows share. `data` is expected to be undefined even where the body had some:
 * for code 50019 it moves to `details`.
 */
const refused = { ok: false, data: undefined, reason: 'refused', msg: 'no', isNetworkError: false }

// Each row is a reply body and the part of the result that matters. `{ Status: 200, id: 7 }` has
// no `data` field, so the whole body becomes the data, while `Success: false` outweighs a `Status`
// of 200. The bad-response rows carry no HTTP status, which counts as 0 and therefore as
// temporary.
it.each([
  [
    { code: 0, data },
    { ok: true, data },
  ],
  [
    { code: 50019, msg: 'no', data },
    { ...refused, code: 50019, details: data },
  ],
  [
    { errcode: 3, msg: 'no', data },
    { ...refused, code: 3 },
  ],
  [
    { success: true, data },
    { ok: true, data },
  ],
  [{ success: false, msg: 'no', data }, refused],
  [
    { Status: 200, ...data },
    { ok: true, data },
  ],
  [
    { Status: 403, Msg: 'no' },
    { ...refused, code: 403 },
  ],
  [{ Status: 200, Success: false, Msg: 'no' }, refused],
  [
    { Status: 200, data },
    { ok: true, data },
  ],
  [
    { URL: 'a.mp4', Title: 'Waves' },
    { ok: true, data: { Title: 'Waves' } },
  ],
  [undefined, { reason: 'signed-out', isNetworkError: false }],
  ['<html>Campus network login</html>', { reason: 'bad-response', isTemporary: true }],
  ['', { reason: 'bad-response', isTemporary: true }],
  [{ result: 'login required' }, { reason: 'bad-response', isTemporary: true }],
])('reads the reply %j', async (body, expected) => {
  vi.spyOn(request, 'get').mockResolvedValue(body as never)
  expect(await callService('GET', API.user_info)).toMatchObject(expected)
})

/**
 * An Axios error keeps its request config, so this token travels with the errors below.
 */
const config = { headers: { Authorization: 'Bearer secret' } } as never

// The last row is no Error but a bare response, the form in which `request` rejects for code 401.
it.each([
  ['unreachable', new AxiosError('Network Error', 'ERR_NETWORK', config)],
  ['timeout', new AxiosError('timeout', 'ECONNABORTED', config)],
  ['bad-response', new AxiosError('failed', '', config, undefined, { status: 504 } as never)],
  ['cancelled', new CanceledError()],
  ['signed-out', { status: 200, data: { code: 401 }, config }],
])('turns a rejection into "%s", without the token', async (reason, error) => {
  vi.spyOn(request, 'get').mockRejectedValue(error)
  const result = await callService('GET', API.user_info)
  expect(result).toMatchObject({ ok: false, reason })
  // Serialising shows the failure's own fields, so a config or response kept on it would fail
  // here.
  expect(JSON.stringify(result)).not.toContain('secret')
})

/** Never runs: the type check fails if one of these mistakes compiles. */
export async function mistakes(): Promise<unknown> {
  // @ts-expect-error a misspelt request field
  await callService('POST', API.index.add_lesson, { classroomId: 1, title: '', chapterID: 2 })
  // @ts-expect-error a missing request
  await callService('POST', API.index.add_lesson)
  // @ts-expect-error the wrong method
  await callService('POST', API.user_info)
  // @ts-expect-error a misspelt reply field
  return (await callService('GET', API.user_info)).data?.nickName
}
