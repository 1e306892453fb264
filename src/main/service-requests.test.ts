/*
 * Checks the rules for requests between pages and the service: which response headers are
 * rewritten, which requests may carry cookies, and by which address a cookie is removed. Requests
 * are plain objects, so no window is opened.
 */
import { deployment } from '@/shared/deployment'
import { pageOrigin } from '@/shell'
import { expect, it } from 'vitest'
import { cookieAddress } from './cookies'
import { allowCrossSite, mayUseCookies, type SourceFrame } from './service-requests'

it('lets pages be embedded and have their cookies, and leaves the other headers alone', () => {
  const open = 'a=1; SameSite=None; Secure'
  const headers = {
    'set-cookie': [open, 'sid=2; Path=/'],
    'Content-Type': ['text/html'],
    'X-Frame-Options': ['SAMEORIGIN'],
    'Content-Security-Policy': ["script-src 'self'; frame-ancestors 'self' https://a.example; img-src *"],
  }
  // A cookie that already has SameSite=None stays as it is, and only the `frame-ancestors` part
  // leaves the policy.
  expect(allowCrossSite(headers)).toEqual({
    'set-cookie': [open, 'sid=2; Path=/;SameSite=None;Secure'],
    'Content-Type': ['text/html'],
    'Content-Security-Policy': ["script-src 'self'; img-src *"],
  })
})

const service = `https://${deployment.editionHosts[0]}`
const documents = `https://${deployment.wpsDocumentHost}`
const outside = 'https://outside.example'
// Origins run from the requesting frame outwards. In the last case the service itself calls, but
// the outside page around it is enough to refuse the cookies.
it.each([
  ['a call', 'xhr', 'GET', [pageOrigin], true],
  ['a picture', 'image', 'GET', [pageOrigin], false],
  ['a picture', 'image', 'GET', [documents, service, pageOrigin], true],
  ['a page', 'subFrame', 'GET', [pageOrigin, pageOrigin], true],
  ['a call', 'xhr', 'GET', [outside, pageOrigin], false],
  ['a form', 'subFrame', 'POST', [outside, pageOrigin], false],
  ['the way back from a sign-in page', 'subFrame', 'GET', [outside, pageOrigin], true],
  ['a page', 'subFrame', 'GET', [outside, outside, pageOrigin], false],
  ['a call', 'xhr', 'GET', [service, outside, pageOrigin], false],
])('%s (%s, %s) from %j has cookies: %s', (_name, resourceType, method, origins, expected) => {
  // Builds the chain from the outermost frame inwards: [outside, pageOrigin] becomes a frame of
  // `outside` whose parent is `pageOrigin`, which has no parent.
  const frame = origins.reduceRight<SourceFrame | null>((parent, origin) => ({ origin, parent }), null)
  const request = { url: `${service}/`, method, resourceType, initiatorOrigin: origins[0], frame }
  expect(mayUseCookies(request)).toBe(expected)
})

/**
 * The `secure` flag decides between https and http, and a domain with a leading dot is expected as
 * its www host.
 */
const cookies = [
  { cookie: { secure: true, domain: '.lumora.example', path: '/' }, expected: 'https://www.lumora.example/' },
  { cookie: { secure: false, domain: 'a.example', path: '/v2' }, expected: 'http://a.example/v2' },
]
for (const { cookie, expected } of cookies) {
  it(`removes a cookie of ${cookie.domain} by ${expected}`, () =>
    expect(cookieAddress(cookie)).toBe(expected))
}
