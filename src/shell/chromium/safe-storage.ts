import type { SafeStorage } from 'electron'
import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto'
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { app } from './app'

const algorithm = 'aes-256-gcm'
const keyLength = 32
let key: Buffer | undefined

/** Only the system user can read the file with the key. */
function ownKey(): Buffer {
  if (key) return key
  const file = join(app.getPath('userData'), 'key')
  const stored = existsSync(file) ? readFileSync(file) : undefined
  if (stored?.length === keyLength) return (key = stored)
  // A full disk leaves an empty file behind.
  const created = randomBytes(keyLength)
  writeFileSync(file, created, { mode: 0o600, flag: stored ? 'w' : 'wx' })
  return (key = created)
}

export const safeStorage: Pick<SafeStorage, 'encryptString' | 'decryptString'> = {
  encryptString(text) {
    const start = randomBytes(12)
    const cipher = createCipheriv(algorithm, ownKey(), start)
    const sealed = Buffer.concat([cipher.update(text, 'utf8'), cipher.final()])
    return Buffer.concat([start, cipher.getAuthTag(), sealed])
  },
  decryptString(sealed) {
    const decipher = createDecipheriv(algorithm, ownKey(), sealed.subarray(0, 12))
    decipher.setAuthTag(sealed.subarray(12, 28))
    return decipher.update(sealed.subarray(28), undefined, 'utf8') + decipher.final('utf8')
  },
}
