/*
 * Takes a courseware file through its life with real files in a temporary folder: served while
 * missing, copied once it appears, read after the original is deleted, and removed at the lesson's
 * end. Only the shell is replaced.
 */
import { existsSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it, onTestFinished, vi } from 'vitest'
import { createMasterStore } from '@/store/master'
import { copyCourseware, removeCopiesAfterLessons, serveCourseware } from './courseware-copies'
import { createLumo, lumo } from './lumo'

/**
 * `vi.mock` is moved above the imports, so the state that its factory uses has to be hoisted as
 * well.
 */
const shell = vi.hoisted(() => ({ folder: '', served: { path: '' } }))
vi.mock('@/shell', () => ({
  app: { getPath: () => shell.folder },
  // Keeps the object itself, not its path, so the test sees when `copyCourseware` points it to the
  // copy.
  chosenFileAddress: (file: { path: string }) => ((shell.served = file), 'http://app.localhost/chosen/1'),
}))

it('serves a copy until the lesson ends, and tells if the file is gone before that', async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  shell.folder = mkdtempSync(join(tmpdir(), 'copies-'))
  onTestFinished(() => rmSync(shell.folder, { recursive: true }))
  createLumo({ store: createMasterStore() } as Parameters<typeof createLumo>[0])
  const copies = join(shell.folder, 'courseware')
  const left = () => (existsSync(copies) ? readdirSync(copies) : [])
  removeCopiesAfterLessons()

  const file = join(shell.folder, 'lecture.pdf')
  const url = serveCourseware(file)
  // The file doesn't exist yet. Four attempts with a pause of 500 ms after each take about two
  // seconds.
  expect(await copyCourseware(url)).toBe(false)
  expect(shell.served.path).toBe(file)
  expect(left()).toEqual([])

  // The drive fails for a moment only.
  const copying = copyCourseware(url)
  // The attempts at about 0 and 500 ms fail; the one at about 1000 ms finds the file.
  setTimeout(() => writeFileSync(file, 'the pages'), 700)
  expect(await copying).toBe(true)
  rmSync(file)
  expect(readFileSync(shell.served.path, 'utf8')).toBe('the pages')

  lumo.store.dispatch('reset')
  // The reset only starts the removal, so the test has to poll for the empty folder.
  await vi.waitFor(() => expect(left()).toEqual([]))
})
