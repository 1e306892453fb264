// @vitest-environment jsdom
import 'fake-indexeddb/auto'
import { expect, it, vi } from 'vitest'

const key = 'lessonsubjective7'

/** The draft as the next start of the client has it. */
async function open(content = {}) {
  // Importing the module anew runs its start again, which brings local storage up to date from the
  // database.
  vi.resetModules()
  const { savedDraft } = await import('./saved-draft')
  return savedDraft<{ text?: string }>(key, 41, () => content)
}

it('has the newest copy after a crash, which local storage lacks, and none that was removed', async () => {
  localStorage.setItem(key, '{"text":"old"}')
  ;(await open({ text: 'new' })).saveSoon()
  const draft = await open()
  // The old copy has no `dt`, which counts as 0, so the newer one replaces it.
  expect(draft.read()).toMatchObject({ text: 'new' })

  const onDisk = localStorage.getItem(key)!
  draft.remove()
  // Puts the copy back as if its removal had not reached the disk.
  localStorage.setItem(key, onDisk)
  expect((await open()).read()).toEqual({})
})

it('keeps a copy in local storage that was written after the last one in the database', async () => {
  ;(await open({ text: 'old' })).saveSoon()
  await open()
  // The later `dt` keeps the start from overwriting this copy.
  localStorage.setItem(key, JSON.stringify({ text: 'new', dt: Date.now() + 1 }))
  expect((await open()).read()).toMatchObject({ text: 'new' })
})
