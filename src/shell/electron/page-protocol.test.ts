/*
 * Runs `respond` without Electron on the repository's own files, which needs its root as the
 * working directory.
 */
import { expect, it } from 'vitest'
import { pageOrigin, respond } from './page-protocol'

const served = { root: process.cwd(), folder: 'src/renderer/' }
const page = '/src/renderer/teacher/index.html'

// The URL parser resolves a plain `../` itself but keeps encoded separators, so these reach the
// path check.
it.each([
  [pageOrigin + page, 206, '<!doctype'],
  [`${pageOrigin}/package.json`, 404, ''],
  [`${pageOrigin}/src/renderer/..%2f..%2fpackage.json`, 404, ''],
  [`${pageOrigin}/src/renderer/..%5c..%5cpackage.json`, 404, ''],
  [`${pageOrigin}.other${page}`, 403, ''],
])('answers %s with %i', async (url, status, body) => {
  // Bytes 0 to 8 are nine, the length of `<!doctype`, hence 206.
  const response = await respond(served, new Request(url, { headers: { range: 'bytes=0-8' } }))
  expect([response.status, await response.text()]).toEqual([status, body])
})
