import { createHash } from 'node:crypto'
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { fileURLToPath, pathToFileURL } from 'node:url'
import { build } from 'vite'
import { buildTargets, type BuildTarget } from '../vite.config'
import { publishUpdateKey } from './update-key'

const root = join(dirname(fileURLToPath(import.meta.url)), '..')
const stampFile = (target: BuildTarget) => join(root, 'out/stamps', target.name)

/** A hash of what the target is built from: the names, sizes and times of its sources, and the configuration. */
function fingerprint({ sources, config }: BuildTarget): string {
  const hash = createHash('sha256').update(JSON.stringify(config.define ?? {}))
  for (const folder of [...sources, 'src/shared', 'scripts']) {
    const files = readdirSync(join(root, folder), { recursive: true, encoding: 'utf8' }).sort()
    for (const file of files.filter(name => !/\.test\.ts$|^(bench|soak)\b/.test(name))) {
      const stats = statSync(join(root, folder, file))
      if (stats.isFile()) hash.update(`${folder}/${file} ${stats.size} ${stats.mtimeMs}\n`)
    }
  }
  for (const file of ['package.json', 'package-lock.json', 'vite.config.ts']) {
    hash.update(readFileSync(join(root, file)))
  }
  return hash.digest('hex')
}

const isCurrent = (target: BuildTarget): boolean =>
  existsSync(stampFile(target)) && readFileSync(stampFile(target), 'utf8') === fingerprint(target)

async function buildTarget(target: BuildTarget): Promise<void> {
  const stamp = fingerprint(target)
  // A failed build must not leave the previous stamp on half of an output.
  rmSync(stampFile(target), { force: true })
  await build(target.config)
  mkdirSync(dirname(stampFile(target)), { recursive: true })
  writeFileSync(stampFile(target), stamp)
}

/** Builds the targets whose sources have changed. */
export async function buildIfChanged(targets: BuildTarget[], force = false): Promise<void> {
  const outdated = targets.filter(target => force || !isCurrent(target))
  if (outdated.length > 0) console.log(`Building ${outdated.map(target => target.name).join(', ')} …`)
  await Promise.all(outdated.map(buildTarget))
}

/** Builds the client and the stand-ins into `out`. `product` leaves out the developer pages. */
export async function buildAll({
  force = false,
  product = false,
  skip = [] as string[],
} = {}): Promise<void> {
  publishUpdateKey()
  const targets = buildTargets({ developer: !product })
  await buildIfChanged(
    targets.filter(target => !skip.includes(target.name)),
    force,
  )
}

// `npm run build` builds the product; `--if-changed` builds what journeys and `npm start` run.
if (import.meta.url === pathToFileURL(process.argv[1] ?? '').href) {
  const ifChanged = process.argv.includes('--if-changed')
  await buildAll({ force: !ifChanged, product: !ifChanged })
}
