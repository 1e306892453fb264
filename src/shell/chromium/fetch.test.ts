/*
 * Runs a table of resolver rules against a requested host and port, and compares the address that
 * comes out as one `host:port` string.
 */
import { expect, it } from 'vitest'
import { resolveHost } from './fetch'

// "only the host" keeps the requested port 80, since its replacement names none. "a dot is a dot"
// would fail if the pattern's dots reached the regular expression unescaped.
it.each([
  ['no rule', '', 'www.a.example', '443', 'www.a.example:443'],
  ['a whole domain', 'MAP *.a.example 127.0.0.1:8443', 'www.a.example', '443', '127.0.0.1:8443'],
  ['another domain', 'MAP *.a.example 127.0.0.1:8443', 'www.b.example', '443', 'www.b.example:443'],
  ['only the host', 'MAP * 127.0.0.1', 'www.a.example', '80', '127.0.0.1:80'],
  ['only one port', 'MAP a.example:80 127.0.0.1:8080', 'a.example', '443', 'a.example:443'],
  ['an exception', 'EXCLUDE b.example, MAP * 127.0.0.1:1', 'b.example', '443', 'b.example:443'],
  ['a dot is a dot', 'MAP a.example 127.0.0.1:1', 'axexample', '443', 'axexample:443'],
])('host rules: %s', (_name, rules, host, port, expected) => {
  const found = resolveHost(rules, host, port)
  expect(`${found.host}:${found.port}`).toBe(expected)
})
