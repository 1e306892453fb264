/*
 * Keeps one push address in memory and, encrypted with the system keyring, in a file in the
 * user-data folder. Memory answers first; the file is read only while memory is empty, as after a
 * restart.
 */
import { sameId, type Id } from '@/shared/records/id'
import { app } from '@/shell'
import { readFile, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { systemKeyring } from '../keyring'

interface PushAddress {
  lessonId: Id
  pushUrl: string
}

/** The signed address of the current recording. It is saved encrypted, so that a recording survives a restart. */
let current: PushAddress | undefined

const file = () => join(app.getPath('userData'), 'push-address')

export async function keepPushAddress(address: PushAddress): Promise<void> {
  current = address
  try {
    await writeFile(file(), systemKeyring().protect(JSON.stringify(address)), { mode: 0o600 })
  } catch (error) {
    // The recording can go on with the address in memory.
    console.error('[recorder] the push address is not saved:', error)
  }
}

export async function pushAddressOf(lessonId: Id): Promise<string | undefined> {
  // A file that is missing or can't be decrypted counts as no address.
  current ??= await readFile(file(), 'utf8')
    .then(text => JSON.parse(systemKeyring().unprotect(text)) as PushAddress)
    .catch(() => undefined)
  return current && sameId(current.lessonId, lessonId) ? current.pushUrl : undefined
}

export async function forgetPushAddress(): Promise<void> {
  current = undefined
  await rm(file(), { force: true })
}
