import { createPrivateKey, createPublicKey } from 'node:crypto'
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { packageManifest } from '@/shared/manifest'
import { updateKeyFile } from '../../../scripts/update-key'

/** Its files hold nothing but the version. An update replaces them all. */
const files = ['package.json', 'out/main/main.js', 'out/renderer/page.js']
const contentOf = (version: string) => JSON.stringify({ version })

/** Puts the client's program into a folder, with the key that verifies updates. */
export function installProgram(folder: string): void {
  const key = createPublicKey(createPrivateKey(readFileSync(updateKeyFile())))
  const contents = {
    ...Object.fromEntries(files.map(file => [file, contentOf(packageManifest.version)])),
    'out/update-key.pem': String(key.export({ type: 'spki', format: 'pem' })),
  }
  for (const [file, content] of Object.entries(contents)) {
    mkdirSync(dirname(join(folder, file)), { recursive: true })
    writeFileSync(join(folder, file), content)
  }
}

/** Undefined unless all files are there, and of one version. */
export function installedVersion(folder: string): string | undefined {
  const contents = files.map(
    file => existsSync(join(folder, file)) && readFileSync(join(folder, file), 'utf8'),
  )
  const [first] = contents
  return first && contents.every(content => content === first)
    ? (JSON.parse(first) as { version: string }).version
    : undefined
}
