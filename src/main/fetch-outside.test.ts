/*
 * Runs fetchOutside against a small web held in memory: the mocked `net.request` builds the
 * shell's own request class over `ask`, which looks each address up in a table. So redirects,
 * refusals and broken connections are played through without a network, and each case ends in one
 * string, either the body or the error's message.
 */
import { ShellClientRequest } from '@/shell/chromium/client-request'
import { expect, it, vi } from 'vitest'
import { fetchOutside } from './fetch-outside'

const addresses: Record<string, Response> = vi.hoisted(() => ({}))
/**
 * A body can be read only once, and two cases end at the same picture, so the table keeps the
 * original.
 */
const ask = async (address: unknown) => addresses[String(address)]!.clone()
vi.mock('@/shell', () => ({ net: { request: (options: object) => new ShellClientRequest(ask, options) } }))

const breakSoon = async (line: ReadableStreamDefaultController) => {
  await new Promise(setImmediate)
  line.error(new Error('line broke'))
}
const to = (location: string) => new Response(null, { status: 302, headers: { location } })
Object.assign(addresses, {
  'https://a.example/1': new Response('picture'),
  'https://a.example/moved': to('/1'),
  'https://b.example/1': to('https://a.example/moved'),
  'https://b.example/printer': to('http://192.168.0.9/status'),
  'http://192.168.0.9/status': new Response('toner low'),
  'https://a.example/gone': new Response(new ReadableStream({ start: breakSoon }), { status: 404 }),
  'https://a.example/round': to('/round'),
  'https://a.example/broken': new Response(
    new ReadableStream({ pull: breakSoon }, { highWaterMark: 0 }), // once somebody reads
  ),
})

it.each([
  ['https://a.example/1', 'picture'],
  ['https://b.example/1', 'picture'],
  ['https://b.example/printer', 'Redirect was cancelled'],
  ['http://192.168.0.9/status', 'not a secure web address'],
  ['https://a.example/gone', 'HTTP status 404'],
  ['https://a.example/round', 'net::ERR_TOO_MANY_REDIRECTS'],
  ['https://a.example/broken', 'line broke'],
])('%s: %s', async (address, outcome) => {
  // Reading the body stands in the same chain, so a line that breaks after a successful answer is
  // caught like a refusal before it.
  const text = await fetchOutside(address)
    .then(response => response.text())
    .catch((error: Error) => error.message)
  expect(text).toBe(outcome)
})
