/*
 * Checks how state gets to disk and back: merging stored values into defaults, grouping writes,
 * setting invalid files aside and encrypting credentials. Most tests create one store, flush it,
 * then create another on the same path, which stands for the next start of the client. Each test
 * gets its own temporary folder, shared through `folder` and `file`.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { createMasterStore, type Keyring } from '../master'
import { merge } from './merge'

let folder: string
let file: string
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'lumora-store-'))
  // The `profile` folder does not exist yet, so the first write has to make it. Tests that write
  // the file themselves use a path directly in `folder` instead.
  file = join(folder, 'profile', 'store.json')
})
// Removal can fail while a draft is being created in the folder, so it is repeated until it
// succeeds.
afterEach(async () => {
  // A store may still be writing into it.
  await vi.waitFor(() => rmSync(folder, { recursive: true, force: true }))
  vi.restoreAllMocks()
})

/**
 * For plain values in lists, place does not matter: with [1, 2] and [2, 3], the 2 is already
 * present and skipped, and the 3 is appended. Records at the same index are merged instead.
 */
const merges = [
  {
    name: 'a setting that the file lacks',
    initial: { a: 1, b: 2 },
    stored: { a: 3 },
    expected: { a: 3, b: 2 },
  },
  { name: 'a key only in the file', initial: {}, stored: { old: [1] }, expected: { old: [1] } },
  { name: 'null over a record', initial: { a: { b: 1 } }, stored: { a: null }, expected: { a: { b: 1 } } },
  { name: 'a record over null', initial: { a: null }, stored: { a: { b: 1 } }, expected: { a: { b: 1 } } },
  { name: 'a list over a record', initial: { a: { b: 1 } }, stored: { a: [1] }, expected: { a: [1] } },
  { name: 'a list over an empty one', initial: [], stored: ['a', 'b'], expected: ['a', 'b'] },
  { name: 'plain values of two lists', initial: [1, 2], stored: [2, 3], expected: [1, 2, 3] },
  { name: 'records of two lists', initial: [{ x: 1 }], stored: [{ y: 2 }], expected: [{ x: 1, y: 2 }] },
]
// `merge` writes into the initial record, so each case needs objects of its own and can run only
// once.
for (const { name, initial, stored, expected } of merges) {
  it(`merges ${name}`, () => expect(merge(initial, stored)).toEqual(expected))
}

it('writes changes together, the last one soon, and whatever is left when the client quits', async () => {
  const store = createMasterStore({ file })
  const saved = () => JSON.parse(readFileSync(file, 'utf8')).state.normalSet.devicesUpdateTimes
  const stringify = vi.spyOn(JSON, 'stringify')
  for (let count = 1; count <= 100; count++) {
    store.dispatch('setNormalSet', { devicesUpdateTimes: count })
    await new Promise(resolve => setTimeout(resolve, 2))
  }
  await vi.waitFor(() => expect(saved()).toBe(100))
  // A write turns the whole state into text once, so this bounds the number of writes: 100 changes
  // must share fewer than 50.
  expect(stringify.mock.calls.length).toBeLessThan(50)

  store.dispatch('setNormalSet', { devicesUpdateTimes: 101 })
  store.dispatch('setNormalSet', { devicesUpdateTimes: 102 })
  // A background write may already be under way here. It finishes after the flush with a lower
  // change number, so its draft is deleted and cannot replace 102.
  store.flush()
  expect(saved()).toBe(102)
  expect(createMasterStore({ file }).state.normalSet).toMatchObject({ devicesUpdateTimes: 102 })
})

// The first two do not parse. The last two do, but hold no record under `state`, which counts as
// invalid as well.
for (const content of ['', '{"state": {"auth": "tok', '[]', '{"state": 3}']) {
  it(`sets a file aside that holds ${content || 'nothing'}`, () => {
    const error = vi.spyOn(console, 'error').mockImplementation(() => {})
    file = join(folder, 'store.json')
    writeFileSync(file, content)
    const store = createMasterStore({ file })
    expect(store.state.normalSet.defaultServer).toBe(-1)
    expect(readFileSync(`${file}.invalid`, 'utf8')).toBe(content)
    expect(error.mock.calls.join()).not.toContain('tok')
    // The old file has been renamed, so the store must be able to write a new one at the same
    // path.
    store.dispatch('setRole', 2)
    store.flush()
    expect(createMasterStore({ file }).state.role).toBe(2)
  })
}

it('tells the other subscribers of a change that cannot be written', () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  // With a file in its place, making the folder throws. The writer catches and logs that, so
  // neither `dispatch` nor `flush` throws.
  writeFileSync(join(folder, 'profile'), 'a file where the folder should be')
  const store = createMasterStore({ file })
  const heard = vi.fn()
  store.subscribe(heard)
  store.dispatch('setRole', 2)
  store.flush()
  expect(heard).toHaveBeenCalledOnce()
})

const keyring = (key: string): Keyring => ({
  protect: text => Buffer.from(key + text).toString('base64'),
  unprotect(text) {
    const clear = Buffer.from(text, 'base64').toString()
    if (!clear.startsWith(key)) throw new Error('another key')
    return clear.slice(key.length)
  },
})

it('keeps credentials readable only with the key of the system user', () => {
  const first = createMasterStore({ file })
  first.unlock(keyring('mine'))
  first.dispatch('setAuth', 'secret bearer')
  first.dispatch('setSid', 'secret cookie')
  first.dispatch('setAddin', { token: { token: 'secret upload', prefix: 'p', url: 'u' } })
  first.dispatch('setLiveParams', { ...first.state.liveParams, appToken: 'secret engine' })
  first.dispatch('setAddinMsg', { op: 'helloexe', token: 'secret message' })
  first.flush()
  expect(readFileSync(file, 'utf8')).not.toContain('secret')

  // A run that never gets the key keeps the file's secrets, as does one that ends early.
  const early = createMasterStore({ file })
  expect(early.state).toMatchObject({ auth: '', addin: { token: null }, addinMsg: null })
  // Without a keyring a new value cannot be encrypted, so `sid` is left out of the file, while the
  // untouched secrets are written back still sealed. That is why the next run is not checked for
  // `sid`.
  early.dispatch('setSid', 'secret of a short run')
  early.flush()
  expect(readFileSync(file, 'utf8')).not.toContain('secret')

  const next = createMasterStore({ file })
  next.unlock(keyring('mine'))
  expect(next.state).toMatchObject({
    ...{ auth: 'secret bearer', addin: { token: { token: 'secret upload' } } },
    ...{ liveParams: { appToken: 'secret engine' }, addinMsg: { token: 'secret message' } },
  })

  vi.spyOn(console, 'error').mockImplementation(() => {})
  const stranger = createMasterStore({ file })
  stranger.unlock(keyring('other'))
  // Each failed decryption is caught separately and leaves the initial value in place, so a wrong
  // key does not stop the client.
  expect(stranger.state).toMatchObject({ auth: '', sid: '', addin: { token: null }, addinMsg: null })
})

it('reads credentials that an earlier version wrote in clear text', () => {
  file = join(folder, 'store.json')
  // These values are not sealed, so they pass into the state as they are, without `unlock`.
  writeFileSync(file, JSON.stringify({ state: { auth: 'bearer', addinMsg: { op: 'login' } } }))
  expect(createMasterStore({ file }).state).toMatchObject({ auth: 'bearer', addinMsg: { op: 'login' } })
})
