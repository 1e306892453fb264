import { createHash } from 'node:crypto'
import { existsSync, mkdirSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { fileURLToPath, pathToFileURL } from 'node:url'
import { build } from 'vite'
import { buildConfigs } from '../vite.config'
import { publishUpdateKey } from './update-key'

const root = join(dirname(fileURLToPath(import.meta.url)), '..')
const stampFile = join(root, 'out/built-from')

/** What the last build was made from: names, sizes and times of all sources. */
function fingerprint(): string {
  const hash = createHash('sha256')
  for (const folder of ['src', 'service', 'scripts', 'static'].filter(name => existsSync(join(root, name)))) {
    const files = readdirSync(join(root, folder), { recursive: true, encoding: 'utf8' }).sort()
    for (const file of files.filter(name => !name.endsWith('.test.ts'))) {
      const { size, mtimeMs } = statSync(join(root, folder, file))
      hash.update(`${folder}/${file} ${size} ${mtimeMs}\n`)
    }
  }
  for (const file of ['package.json', 'package-lock.json', 'vite.config.ts']) {
    hash.update(readFileSync(join(root, file)))
  }
  return hash.digest('hex')
}

/**
 * Builds the client and the stand-in service into `out`, unless nothing has changed since the last time.
 * `product` leaves out the developers' pages.
 */
export async function buildAll({ force = false, product = false } = {}): Promise<void> {
  publishUpdateKey()
  const now = `${fingerprint()}${product ? ' product' : ''}`
  if (!force && readStamp() === now) return
  console.log('Building …')
  await Promise.all(buildConfigs({ developer: !product }).map(config => build(config)))
  mkdirSync(dirname(stampFile), { recursive: true })
  writeFileSync(stampFile, now)
}

function readStamp(): string | undefined {
  try {
    return readFileSync(stampFile, 'utf8')
  } catch {
    return undefined
  }
}

// npm run build makes the product; `--if-changed` what journeys and `npm start` run.
if (import.meta.url === pathToFileURL(process.argv[1] ?? '').href) {
  const ifChanged = process.argv.includes('--if-changed')
  await buildAll({ force: !ifChanged, product: !ifChanged })
}
