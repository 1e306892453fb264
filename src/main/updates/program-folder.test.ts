/*
 * Tests unpacking, switching and recovery on real files in a temporary resources folder, which
 * starts with just an 'app' whose package.json says 'old'. Packages are zipped in memory, and the
 * text of the files tells which version is in place. The last test kills a separate updater
 * process at random moments and recovers after each kill.
 */
import { strToU8, zipSync } from 'fflate'
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import {
  cpSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, it } from 'vitest'
import { switchProgram, recoverProgramFolder, unpackUpdate } from './program-folder'

let resources: string
beforeEach(() => {
  resources = mkdtempSync(join(tmpdir(), 'program-'))
  mkdirSync(join(resources, 'app'))
  writeFileSync(join(resources, 'app/package.json'), 'old')
})
afterEach(() => rmSync(resources, { recursive: true }))

const pack = (files: Record<string, string>) =>
  zipSync(Object.fromEntries(Object.entries(files).map(([name, text]) => [name, strToU8(text)])))
const read = (path: string) => readFileSync(join(resources, path), 'utf8')

it('puts the new program in place, keeps the old one, and adds what belongs beside it', async () => {
  // A backup from an earlier update. A folder can't be renamed onto one that has content, so the
  // switch has to remove this one first.
  mkdirSync(join(resources, 'app.back'))
  writeFileSync(join(resources, 'app.back/older'), '')
  mkdirSync(join(resources, 'tools'))
  writeFileSync(join(resources, 'tools/kept'), 'kept')
  await unpackUpdate(resources, pack({ 'app/package.json': 'new', 'app/out/a.js': 'a', 'tools/b': 'b' }))
  // Unpacking writes beside the program; the switch is what replaces it.
  expect(read('app/package.json')).toBe('old')
  switchProgram(resources)
  expect(read('app/package.json') + read('app/out/a.js') + read('tools/b') + read('tools/kept')).toBe(
    'newabkept',
  )
  // The file 'older' is gone: the backup holds the program just replaced, not a mixture of two.
  expect(readdirSync(join(resources, 'app.back'))).toEqual(['package.json'])
  expect(readdirSync(resources).sort()).toEqual(['app', 'app.back', 'tools'])
})

// The first three hold a valid program, so the entry's name is what gets them refused. The last
// one lacks the end of the zip, where its directory is recorded.
it.each([
  ['reaches out of the folder', pack({ 'app/package.json': 'new', '../outside': 'x' })],
  ['reaches out with the other slash', pack({ 'app/package.json': 'new', 'app\\..\\..\\..\\outside': 'x' })],
  ['names a place of the system', pack({ 'app/package.json': 'new', '/outside': 'x' })],
  ['holds no program', pack({ 'notes.txt': 'new' })],
  ['is cut off', pack({ 'app/package.json': 'new'.repeat(100) }).subarray(0, 90)],
])('refuses a package that %s and leaves everything as it was', async (_case, archive) => {
  await expect(unpackUpdate(resources, archive)).rejects.toThrow()
  // The failed unpacking has removed its folder, so there is nothing to switch to.
  expect(() => switchProgram(resources)).toThrow()
  // '../outside' would land in this folder. The name with backslashes climbs one level higher,
  // which the check for the file outside covers.
  expect(readdirSync(resources)).toEqual(['app'])
  expect(read('app/package.json')).toBe('old')
  expect(existsSync(join(resources, '../outside'))).toBe(false)
})

it('brings the old program back when the power went before the new one was in place', async () => {
  await unpackUpdate(resources, pack({ 'app/package.json': 'new' }))
  // The state between the two renames of switchProgram: the program is already the backup, and the
  // new one still waits in app.new. Recovery goes back and drops the new one.
  renameSync(join(resources, 'app'), join(resources, 'app.back'))
  recoverProgramFolder(resources)
  expect(read('app/package.json')).toBe('old')
  expect(readdirSync(resources)).toEqual(['app'])
})

it('has a whole program after each of 20 times that an update was killed', async () => {
  const killOften = async (lane: string) => {
    // Each lane has its own copy of the program, so four can run at once; five kills in each make
    // 20.
    const folder = join(resources, lane)
    cpSync(join(resources, 'app'), join(folder, 'app'), { recursive: true })
    let version = 0
    for (let kill = 0; kill < 5; kill++) {
      const updater = spawn(process.execPath, [
        ...['--import', 'tsx', 'src/main/updates/restless-updater.ts'],
        ...[folder, String(version)],
      ])
      // The wait of 30 to 130 ms counts from the first output, so the time that the process takes
      // to start doesn't matter.
      await once(updater.stdout, 'data')
      await new Promise(resolve => setTimeout(resolve, 30 + Math.random() * 100))
      updater.kill('SIGKILL')
      // Recovery must not run while the killed process could still hold or write files.
      await once(updater, 'exit')
      recoverProgramFolder(folder)

      const app = join(folder, 'app')
      // The pattern also matches package.json. The old program has that one file, an updated one
      // four.
      const files = readdirSync(app, { recursive: true, encoding: 'utf8' }).filter(name => /\.js/.test(name))
      const versions = new Set(files.map(name => readFileSync(join(app, name), 'utf8')))
      // Two different texts would mean a program mixed from two versions.
      expect(versions.size).toBe(1)
      const [found] = versions
      if (found !== 'old') expect(files).toHaveLength(4)
      expect(readdirSync(folder)).not.toContain('app.new')
      // 'old' is no number and becomes 0, so the next updater starts from there.
      version = Number(found) || 0
    }
    return version
  }
  const versions = await Promise.all(['1', '2', '3', '4'].map(killOften))
  // At least one lane must end on a new version, or the test would pass without any update having
  // succeeded.
  expect(Math.max(...versions)).toBeGreaterThan(0)
}, 60_000)
