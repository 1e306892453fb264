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

it.each([
  ['wemeet://page/inmeeting', 'https://www.lumora.example/authorize/meeting', true],
  ['wemeet://page/inmeeting', 'https://meeting.tencent.com/dm/1', true],
  ['wemeet://page/inmeeting', 'https://videos.example/', false],
  ['ms-settings:', 'https://www.lumora.example/', false],
  ['https://a.example/?wemeet:', 'https://www.lumora.example/', false],
])('lets %s be opened by %s: %s', (address, url, expected) => {
  expect(isPermitted('openExternal', url, address)).toBe(expected)
})
