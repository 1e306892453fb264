/*
 * Runs `matches` over pattern and URL pairs, accepted and refused ones alike.
 */
import { expect, it } from 'vitest'
import { matches } from './web-request'

// The refusals pin the edges: 'nota.example' lacks the dot before 'a.example', and '/captures/1'
// fails because the path must match from its start.
it.each([
  ['<all_urls>', 'https://a.example/x', true],
  ['*://www.a.example/*', 'https://www.a.example/x?y=1', true],
  ['*://www.a.example/*', 'https://www.a.example:8443/x', true],
  ['*://www.a.example/*', 'https://www.a.example.evil.example/x', false],
  ['*://www.a.example/*', 'https://evil.example/www.a.example/', false],
  ['https://*.a.example/*', 'https://a.example/', true],
  ['https://*.a.example/*', 'https://x.y.a.example/', true],
  ['https://*.a.example/*', 'https://nota.example/', false],
  ['https://*.a.example/*', 'http://x.a.example/', false],
  ['https://a.example/pictures/*', 'https://a.example/captures/1', false],
])('%s and %s: %s', (pattern, url, expected) => {
  expect(matches(pattern, url)).toBe(expected)
})
