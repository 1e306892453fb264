/*
 * Runs the deletion and reading of presentation copies on real files in a throwaway folder. The
 * name `temp-own` begins like `temp`, so a mere comparison of prefixes would take its files for
 * temporary ones.
 */
import { existsSync, mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, it } from 'vitest'
import { deleteOriginFile, readOriginFile } from './origin-files'

const root = mkdtempSync(join(tmpdir(), 'lumora-'))
afterAll(() => rmSync(root, { recursive: true }))
for (const folder of ['temp', 'temp-own']) mkdirSync(join(root, folder))
for (const file of ['temp/copy.pptx', 'temp/open.pptx', 'temp/key.txt', 'temp-own/deck.pptx']) {
  writeFileSync(join(root, file), 'content')
}
// On Windows a junction needs no special rights, unlike a symbolic link; other systems ignore the
// type.
symlinkSync(join(root, 'temp-own'), join(root, 'temp/linked'), 'junction')
symlinkSync(join(root, 'temp-own'), join(root, 'temp/link.pptx'), 'junction')

it.each([
  ['temp/copy.pptx', true],
  ['temp/open.pptx', false],
  ['temp/key.txt', false],
  ['temp-own/deck.pptx', false],
  ['temp/../temp-own/deck.pptx', false],
  ['temp/linked/deck.pptx', false],
])('deleting %s: %s', async (file, isDeleted) => {
  // Not `join`, which would resolve the ".." before the tested code sees it.
  const path = `${root}/${file}`
  await deleteOriginFile(path, [join(root, 'temp')], [join(root, 'temp/open.pptx')]).catch(() => {})
  expect(existsSync(path)).toBe(!isDeleted)
})

it.each(['temp/key.txt', 'temp/link.pptx'])('does not read %s', async file => {
  await expect(readOriginFile(join(root, file))).rejects.toThrow('not a presentation file')
})
