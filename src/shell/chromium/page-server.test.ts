/*
 * Sends real HTTP requests to a `PageServer` and compares each status and body with what is
 * expected. One server, started before the tests, serves the `program` folder inside a temporary
 * root, so `secret.txt` exists but lies just outside what it serves.
 */
import { request } from 'node:http'
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { PageServer } from './page-server'

const root = mkdtempSync(join(tmpdir(), 'pages-'))
let port: number
beforeAll(async () => {
  mkdirSync(join(root, 'program/.profile'), { recursive: true })
  for (const file of [
    'secret.txt',
    'program/video.mp4',
    'program/课堂.html',
    'program/.profile/state.json',
  ]) {
    // Each digit equals its own offset, so a range can be read off the body: `bytes=2-4` includes
    // both ends and gives `234`.
    writeFileSync(join(root, file), '0123456789')
  }
  port = await new PageServer(join(root, 'program')).listen()
})
afterAll(() => rmSync(root, { recursive: true }))

/** As bytes on the wire: `fetch` would tidy the path up before it leaves. */
const ask = (path: string, headers: Record<string, string> = {}, method = 'GET') =>
  new Promise<string>((done, failed) => {
    // The server answers 403 to any host but this one. `headers` is spread after it, so a case can
    // replace it.
    request({ port, path, method, headers: { host: 'app.localhost', ...headers } }, response => {
      let body = ''
      response.on('data', piece => (body += piece))
      // An empty body leaves a trailing space, which `trim` removes: `404 ` becomes `404`.
      response.on('end', () => done(`${response.statusCode} ${body}`.trim()))
    })
      .on('error', failed)
      .end()
  })

it.each([
  ['a file', '/%E8%AF%BE%E5%A0%82.html?show=1', {}, '200 0123456789'],
  ['a range of a video', '/video.mp4', { range: 'bytes=2-4' }, '206 234'],
  ['the rest of a video', '/video.mp4', { range: 'bytes=8-' }, '206 89'],
  ['a path upwards', '/../secret.txt', {}, '404'],
  ['a hidden path upwards', '/%2e%2e%2fsecret.txt', {}, '404'],
  ['a folder', '/', {}, '404'],
  ['a hidden folder', '/.profile/state.json', {}, '404'],
  ['a broken path', '/%zz', {}, '404'],
  ['a foreign site that points its name here', '/video.mp4', { host: 'evil.example' }, '403'],
])('page server: %s', async (_name, path, headers, expected) => {
  expect(await ask(path, headers as Record<string, string>)).toBe(expected)
})

it('page server: takes nothing from pages', async () => {
  expect(await ask('/video.mp4', {}, 'POST')).toBe('405')
})
