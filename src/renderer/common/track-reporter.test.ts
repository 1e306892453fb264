// @vitest-environment jsdom
import { beforeEach, expect, it, vi } from 'vitest'

vi.stubGlobal('bridge', { platform: 'win32' })

/** Every test has a window of its own; the local storage is shared, as it is between windows. */
async function openWindow() {
  vi.resetModules()
  const { request } = await import('./request')
  const post = vi.spyOn(request, 'post').mockResolvedValue(undefined)
  const { trackReporter } = await import('./track-reporter')
  const sent = () => (post.mock.lastCall?.[1] as { data: Record<string, never> } | undefined)?.data
  return { trackReporter, post, sent }
}

beforeEach(() => localStorage.clear())

it('reports a page view with the device, the user and the page', async () => {
  document.title = 'Lesson'
  localStorage.setItem('user', '{"id":42}')
  const first = await openWindow()
  first.trackReporter.reportLog()
  expect(first.sent()).toMatchObject({
    event: 'page_view',
    terminal_type: 'win_desktop',
    os: 'Windows',
    app_version: '6.2.2',
    distinct_id: 42,
    original_id: expect.stringMatching(/^[\da-f]{5}[89ab][\da-f]{5}[89ab][\da-f]{2}4[\da-f]{3}[89ab]/),
    properties: { page_name: 'Lesson', host: 'https://www.lumora.example' },
  })

  localStorage.setItem('user', '{"id":')
  const second = await openWindow()
  second.trackReporter.reportLog()
  expect(second.sent()?.original_id).toBe(first.sent()?.original_id)
  expect(second.sent()?.distinct_id).toBe(first.sent()?.original_id)
})

it('reports clicks and events with the page they happened on', async () => {
  const { trackReporter, post, sent } = await openWindow()
  trackReporter.initLog()
  trackReporter.reportClickLog({ properties: { button_name: '课件库' } })
  expect(sent()).toMatchObject({
    event: 'click_button',
    properties: { button_name: '课件库', os: 'Windows', page_name: 'Lesson' },
  })

  trackReporter.reportEventLog({ event: 'ai_agent_hb', properties: { l: 1 } })
  expect(Object.keys(sent()!['properties']!).sort()).toEqual(['host', 'l', 'ua', 'url'])
  trackReporter.reportEventLog({ event: 'other', properties: { l: 1 } })
  expect(Object.keys(sent()!['properties']!).sort()).toEqual(['host', 'l', 'url', 'user_agent'])

  trackReporter.reportClickLog()
  trackReporter.reportEventLog()
  expect(post).toHaveBeenCalledTimes(3)
})

it('ignores a failed report', async () => {
  const { trackReporter, post } = await openWindow()
  post.mockRejectedValue(new Error('Network Error'))
  trackReporter.reportLog()
  await new Promise(done => setTimeout(done)) // an unhandled rejection would fail the run
})
