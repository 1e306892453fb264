import { pageOrigin } from '@/shell'
import { expect, it } from 'vitest'
import { isPermitted } from './page-permissions'

it.each([
  ['media', `${pageOrigin}/`, true],
  ['geolocation', pageOrigin, false],
  ['media', `${pageOrigin}.evil.example/`, false],
  ['media', 'https://www.lumora.example/web/', false],
  ['openExternal', 'https://www.lumora.example/web/', false],
  ['clipboard-read', 'https://www.lumora.example/web/', true],
  ['clipboard-read', 'http://www.lumora.example/web/', false],
  ['clipboard-read', 'https://captcha.lumora.example/', false],
  ['fullscreen', 'https://videos.example/', true],
  ['fullscreen', '', false],
] as const)('%s for %s: %s', (permission, url, expected) => {
  expect(isPermitted(permission, url)).toBe(expected)
})

it('lets pages start the meeting program, and no other', () => {
  const mayOpen = (address: string) => isPermitted('openExternal', 'https://www.lumora.example/', address)
  expect(['wemeet://page/inmeeting', 'ms-settings:', 'https://a.example/?wemeet:'].map(mayOpen)).toEqual([
    true,
    false,
    false,
  ])
})
