/*
 * Checks the text that `setupRendererLog` sends over the bridge for console calls and for an
 * uncaught error.
 */
import { expect, it, vi } from 'vitest'

const send = vi.fn()
// The stub has to be in place before the module loads, hence the dynamic import inside the test.
vi.stubGlobal('window', Object.assign(new EventTarget(), { bridge: { send } }))

it('copies console output and uncaught errors to the log file, without secrets', async () => {
  const { setupRendererLog } = await import('./renderer-log')
  // Spied on before the setup, which then wraps the spies, so their counts show that the console
  // itself still gets its output.
  const shown = [vi.spyOn(console, 'log'), vi.spyOn(console, 'error')]
  shown.forEach(spy => spy.mockImplementation(() => {}))
  const loop: Record<string, unknown> = {}
  // `JSON.stringify` throws on a circular object, so `asText` falls back to `String`.
  loop['loop'] = loop
  const error = new TypeError('no lesson')
  error.stack = 'TypeError: no lesson\n    at lesson.vue:7'

  setupRendererLog()
  console.log('uploaded', { key: 'a.png', uptoken: 'abc' }, 3, null)
  console.error('[open-lesson] exception:%s', error)
  console.log(loop, 'is odd: 100%')
  window.dispatchEvent(Object.assign(new Event('error'), { error }))

  expect(send.mock.calls).toEqual([
    ['renderer-log', { level: 'info', text: 'uploaded {\n  "key": "a.png",\n  "uptoken": ***\n} 3 null' }],
    ['renderer-log', { level: 'error', text: `[open-lesson] exception:${error.stack}` }],
    ['renderer-log', { level: 'info', text: '[object Object] is odd: 100%' }],
    ['renderer-log', { level: 'error', text: error.stack }],
  ])
  // One error only: the uncaught one goes to the file without another `console.error`.
  expect(shown.map(spy => spy.mock.calls.length)).toEqual([2, 1])
})
