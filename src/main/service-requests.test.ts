import { expect, it } from 'vitest'
import { cookieAddress } from './cookies'
import { allowCrossSite } from './service-requests'

it('lets embedded pages have the cookies of a response and leaves its other headers alone', () => {
  const open = 'a=1; SameSite=None; Secure'
  expect(allowCrossSite({ 'set-cookie': [open, 'sid=2; Path=/'], 'Content-Type': ['text/html'] })).toEqual({
    'set-cookie': [open, 'sid=2; Path=/;SameSite=None;Secure'],
    'Content-Type': ['text/html'],
  })
})

const cookies = [
  { cookie: { secure: true, domain: '.lumora.example', path: '/' }, expected: 'https://www.lumora.example/' },
  { cookie: { secure: false, domain: 'a.example', path: '/v2' }, expected: 'http://a.example/v2' },
]
for (const { cookie, expected } of cookies) {
  it(`removes a cookie of ${cookie.domain} by ${expected}`, () =>
    expect(cookieAddress(cookie)).toBe(expected))
}
