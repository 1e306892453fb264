/*
 * Writes through openLogFiles into a temporary folder and reads the files back, to hold their line
 * format, masking and rotation in place. The clock is faked, because both the lines and the names
 * of archived files contain the time.
 */
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { openLogFiles } from './log-files'

let folder: string
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'logs-'))
})
afterEach(() => {
  vi.useRealTimers()
  rmSync(folder, { recursive: true })
})

const read = (name: string) => readFileSync(join(folder, name), 'utf8')

it('writes a line as people and scripts expect it, without secrets', () => {
  vi.useFakeTimers({ now: new Date(2024, 0, 5, 8, 3, 9, 7) })
  const { main, renderer } = openLogFiles(folder)
  // The same list appears twice in the object and must be written out both times.
  const list = [1]
  main.write('error', '[open-logs] exception:%s', 'no folder', { list, deep: { list } })
  // With no argument to fill it, "%s" stays as it is.
  renderer.write('info', 'Authorization: Bearer abcdef0123456789 100%s')
  main.setLevel('info')
  main.write('debug', 'no longer wanted')
  expect(read('main.log')).toBe(
    '[2024-01-05 08:03:09.007] [error] [open-logs] exception:no folder { list: [ 1 ], deep: { list: [ 1 ] } }\n',
  )
  expect(read('renderer.log')).toBe('[2024-01-05 08:03:09.007] [info] Authorization: *** 100%s\n')
})

it('puts a file past 512 KiB away under the date and begins a new one', () => {
  // Months count from 0, so this is 5 November, and the archive's name gets 2024, 11 and 5 without
  // zeros: "2024115".
  const now = new Date(2024, 10, 5, 12)
  vi.useFakeTimers({ now })
  const { main, renderer } = openLogFiles(folder)
  // With the time and level before it, this one line already exceeds the limit, so the second
  // write finds the file too large and rotates it.
  const full = 'x'.repeat(512 * 1024)
  for (const file of [main, renderer]) {
    file.write('info', full)
    file.write('info', 'next')
  }
  expect(readdirSync(folder).sort()).toEqual(
    ['main.log', 'main.old2024115.log', 'renderer.log', `renderer.old2024115${now.getTime()}.log`].sort(),
  )
  expect(read('main.log')).toMatch(/ next\n$/)
  expect(read('main.old2024115.log')).toContain(full)
})

it('goes on in a file that cannot be put away', () => {
  vi.useFakeTimers({ now: new Date(2024, 10, 5) })
  const stderr = vi.spyOn(process.stderr, 'write').mockReturnValue(true)
  // A folder that already has the archive's name makes the renaming fail.
  mkdirSync(join(folder, 'main.old2024115.log'))
  writeFileSync(join(folder, 'main.log'), 'x'.repeat(600 * 1024))
  openLogFiles(folder).main.write('info', 'still here')
  // The failure is reported once and past the console, whose copy in the log would try to rotate
  // again.
  expect(stderr).toHaveBeenCalledOnce()
  stderr.mockRestore()
  // The new line follows the old content directly, so nothing was lost or cut off.
  expect(read('main.log')).toMatch(/^x+\[.*still here\n$/)
})
