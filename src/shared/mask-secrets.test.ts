/*
 * Runs sample log lines through the masker from both sides: secrets must vanish, and lines that
 * merely resemble them must come back unchanged. Two exact comparisons also fix what surrounds
 * each mask.
 */
import { expect, it } from 'vitest'
import { maskSecrets } from './mask-secrets'

/**
 * Eight characters match no token pattern by themselves, so the surrounding name, header or
 * address must give it away.
 */
const secret = 'S3cr-t_0'
const uploadToken = 'ak0123456789ABCDEFGHIJ:c2lnbmF0dXJlLW9mLXRoZS1wb2xpY3k=:eyJzY29wZSI6ImNtcyJ9fQ=='

/**
 * Includes an escaped quote inside a password, which must not end the match early, and a value cut
 * off before its closing quote.
 */
const leaks = [
  `GET https://www.lumora.example/page?next=%2Fhome&token=${secret}&lang=en failed`,
  `https://www.lumora.example/link?crypt=${secret}`,
  `https://files.lumora.example/a.png?OSSAccessKeyId=${secret}&Expires=1&Signature=${secret}`,
  `Authorization: Bearer ${secret}`,
  `{"headers":{"Authorization":"Bearer ${secret}","X-Client":"desktop"}}`,
  `{ 'set-auth': '${secret}', date: 'today' }`,
  `Cookie: theme=dark; sid=${secret}; other=${secret}`,
  `{ 'set-cookie': [ 'sid=${secret}; Path=/' ] }`,
  `{"op":"uptoken2","body":"{\\"uploadConfig\\":{\\"token\\":\\"${secret}\\"}}"}`,
  `{"password":"a\\"${secret}","name":"Li"}`,
  `?data=%7B%22token%22%3A%22${secret}%22%7D`,
  `"uptoken":"${secret}`,
  `sent {"op":"hello","userid":7,"role":"addin","auth":"${secret}","version":5.3}`,
  `WebSocket connection to 'wss://speech.lumora.example/api/ws/v1?mc=${secret}' failed`,
  `push to rtmp://push.lumora.example/live/${secret}?auth_key=${secret}`,
]
it.each(leaks)('hides the secret in %s', line => {
  expect(maskSecrets(line)).not.toContain(secret)
})

it('hides bare upload tokens and web tokens', () => {
  expect(maskSecrets(`got ${uploadToken} and eyJhbGciOi.eyJ1aWQiOjF9.c2ln`)).toBe('got *** and ***')
})

/**
 * Near misses: `author` starts with `auth`, `reside` contains `sid`, and `tokenExpiredTime` does
 * not end in `token`.
 */
const harmless = [
  '[open-lesson] exception:Error: lesson 42 is over',
  '{"code":0,"lessonid":"42","author":"Li","reside":"here","tokenExpiredTime":3600}',
  'https://www.lumora.example/api/v3/lesson/basic-info?lessonId=42&page=1',
  'the token: undefined',
  'time 12:30:45 at C:/Users/Li/Documents/Lumora/main.log',
]
it.each(harmless)('leaves %s as it is', line => {
  expect(maskSecrets(line)).toBe(line)
})

it('keeps the text around a secret readable', () => {
  // A quoted value loses its quotes too, while a bare one stops at `&`.
  expect(maskSecrets(`{"uid":7,"token":"${secret}","next":"/home?sid=${secret}&a=1"}`)).toBe(
    '{"uid":7,"token":***,"next":"/home?sid=***&a=1"}',
  )
})

it('copes with a picture in a log line', () => {
  const picture = 'A'.repeat(2_000_000)
  // The prefix has 22 characters, so equal length means nothing was masked.
  expect(maskSecrets(`data:image/png;base64,${picture}`)).toHaveLength(picture.length + 22)
})
