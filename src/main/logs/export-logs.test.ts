/*
 * Packs real folders below a temporary one and reads the archive back, to check which files are
 * chosen, which of two equal names wins, and what a failed export leaves behind.
 */
import { unzipSync } from 'fflate'
import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, it } from 'vitest'
import { exportLogs } from './export-logs'

let folder: string
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'export-'))
})
afterEach(() => rmSync(folder, { recursive: true }))

/**
 * By default a file contains its own path, so the content tells later which of two files with one
 * name was packed.
 */
function put(path: string, text = path) {
  const file = join(folder, path)
  mkdirSync(join(file, '..'), { recursive: true })
  writeFileSync(file, text)
}

it('packs logs and dumps side by side, from two levels only, in place of the archive before', async () => {
  for (const name of ['main.log', 'main.old2024115.log', 'renderer.log', 'state.json']) put(`logs/${name}`)
  put('logs/reports/a.DMP')
  put('logs/reports/main.log', 'another one')
  // A folder whose name looks like a log must be neither read as a file nor searched, being one
  // level too deep.
  put('logs/reports/folder.log/too-deep.dmp')
  put('chosen/LumoraLog.zip', 'from yesterday')

  const chosen = join(folder, 'chosen')
  await exportLogs(join(folder, 'logs'), chosen)
  const archive = unzipSync(readFileSync(join(chosen, 'LumoraLog.zip')))
  expect(Object.keys(archive).sort()).toEqual(['a.DMP', 'main.log', 'main.old2024115.log', 'renderer.log'])
  expect(Buffer.from(archive['main.log']!).toString()).toBe('logs/main.log')
})

it('fails when the archive cannot be written', async () => {
  put('logs/main.log')
  await expect(exportLogs(join(folder, 'logs'), join(folder, 'gone'))).rejects.toThrow('ENOENT')
  // The export must not create a missing target folder.
  expect(existsSync(join(folder, 'gone'))).toBe(false)
})
