/*
 * Checks `exportedFile` against real files and a real symbolic link in a temporary home folder,
 * which is removed afterwards.
 */
import { mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it, onTestFinished, vi } from 'vitest'
import { documentsFolder, exportedFile } from './places'

vi.mock('@/shell', () => ({ app: {} }))

it.skipIf(process.platform === 'win32')(
  'takes only files that are really in the add-in’s folder',
  async () => {
    const home = mkdtempSync(join(tmpdir(), 'places-'))
    onTestFinished(() => rmSync(home, { recursive: true }))
    // `homedir()` follows HOME on POSIX systems, so this must come before `documentsFolder()` is
    // called.
    vi.stubEnv('HOME', home)
    const folder = documentsFolder()
    mkdirSync(join(folder, 'icons'), { recursive: true })
    writeFileSync(join(home, 'secret'), '')
    writeFileSync(join(folder, 'slide "1".png'), '')
    symlinkSync(join(home, 'secret'), join(folder, 'link.png'))

    expect(await exportedFile(`${folder}slide "1".png`)).toBe(join(folder, 'slide "1".png'))
    // In turn: outside, five levels up to the same file, a link leading outside, a folder, nothing
    // at all, and no string.
    const others = [
      join(home, 'secret'),
      `${folder}../../../../../secret`,
      `${folder}link.png`,
      `${folder}icons`,
      `${folder}missing.png`,
      7,
    ]
    for (const path of others) expect(await exportedFile(path), String(path)).toBeUndefined()
  },
)
