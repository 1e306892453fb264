import { readdir, readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { expect } from 'vitest'
import type { ClientUnderTest } from './client'

/** Quits the client, and looks for these texts in its logs and its state file. */
export async function expectUnwritten(client: ClientUnderTest, secrets: string[]): Promise<void> {
  await client.quit()
  const logs = join(client.profile, 'Documents/Lumora')
  const files = (await readdir(logs, { recursive: true }))
    .filter(name => name.endsWith('.log'))
    .map(name => join(logs, name))
  expect(files).not.toEqual([])
  for (const file of [...files, join(client.profile, 'client/store.json')]) {
    const text = await readFile(file, 'utf8')
    for (const secret of secrets) expect(text.includes(secret), file).toBe(false)
  }
}
