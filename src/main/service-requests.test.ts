import { expect, it } from 'vitest'
import { cookieAddress } from './cookies'
import { allowCrossSite } from './service-requests'

it('lets pages be embedded and have their cookies, and leaves the other headers alone', () => {
  const open = 'a=1; SameSite=None; Secure'
  const headers = {
    'set-cookie': [open, 'sid=2; Path=/'],
    'Content-Type': ['text/html'],
    'X-Frame-Options': ['SAMEORIGIN'],
    'Content-Security-Policy': ["script-src 'self'; frame-ancestors 'self' https://a.example; img-src *"],
  }
  expect(allowCrossSite(headers)).toEqual({
    'set-cookie': [open, 'sid=2; Path=/;SameSite=None;Secure'],
    'Content-Type': ['text/html'],
    'Content-Security-Policy': ["script-src 'self'; img-src *"],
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
