// @vitest-environment jsdom
import { deployment } from '@/shared/deployment'
import { afterEach, expect, it, vi } from 'vitest'
import { API, fillAddress } from './api'

// The chosen server lives in local storage and would otherwise carry over into the next case.
afterEach(() => localStorage.clear())

/**
 * The first server stands in for a missing choice, an empty one, a stored null and a record
 * without a domain. Only the last case, JSON that is cut off, makes the parser throw and so logs
 * an error.
 */
const choices = [
  { stored: undefined, host: deployment.editionHosts[0] },
  { stored: '', host: deployment.editionHosts[0] },
  { stored: 'null', host: deployment.editionHosts[0] },
  { stored: '{"index":5}', host: deployment.editionHosts[0] },
  { stored: '{"domain":"school.example"}', host: 'school.example' },
  { stored: '{"domain":', host: deployment.editionHosts[0], complains: true },
]
it.each(choices)('with $stored chosen, addresses lead to $host', ({ stored, host, complains = false }) => {
  const log = vi.spyOn(console, 'error').mockImplementation(() => {})
  // Read before the choice is stored: an address once read is a plain string and keeps its old
  // host.
  const before = API.teacher.get_lesson
  if (stored !== undefined) localStorage.setItem('serverInfo', stored)
  expect(API.login).toBe(`https://${host}/api/v3/user/login`)
  expect(API.teacher.get_lesson).toBe(`https://${host}/api/v3/lesson/basic-info`)
  expect(before).toBe(`https://${deployment.editionHosts[0]}/api/v3/lesson/basic-info`)
  expect(log.mock.calls.length > 0).toBe(complains)
  log.mockRestore()
})

// The lower-case key `id` fills `{ID}`, the slash and question mark are escaped, and `{pk}` stays
// because it has no value.
it('fills in values that cannot change the path', () => {
  expect(fillAddress('/agent/{ID}/x/{pk}', { id: '../7?a=1' })).toBe('/agent/..%2F7%3Fa%3D1/x/{pk}')
})
