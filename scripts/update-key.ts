import { createPrivateKey, createPublicKey, generateKeyPairSync } from 'node:crypto'
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { fileURLToPath } from 'node:url'

const root = join(dirname(fileURLToPath(import.meta.url)), '..')

/**
 * The key that signs updates. For releases, LUMORA_UPDATE_KEY names a file outside the repository; otherwise
 * a key is generated that only clients built in this checkout trust.
 */
export function updateKeyFile(): string {
  const given = process.env['LUMORA_UPDATE_KEY']
  if (given) return given
  const file = join(root, '.cache/update-key.pem')
  if (!existsSync(file)) {
    const { privateKey } = generateKeyPairSync('ed25519')
    mkdirSync(dirname(file), { recursive: true })
    writeFileSync(file, privateKey.export({ type: 'pkcs8', format: 'pem' }), { mode: 0o600 })
  }
  return file
}

/** Writes the public key into the build. The client verifies updates with it. */
export function publishUpdateKey(): void {
  const key = createPublicKey(createPrivateKey(readFileSync(updateKeyFile())))
  mkdirSync(join(root, 'out'), { recursive: true })
  writeFileSync(join(root, 'out/update-key.pem'), key.export({ type: 'spki', format: 'pem' }))
}
