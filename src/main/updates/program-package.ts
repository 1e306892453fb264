import { UpdaterStatus } from '@/shared/constants'
import { packageManifest } from '@/shared/manifest'
import { needsUpdate } from '@/shared/needs-update'
import { strFromU8, unzipSync } from 'fflate'
import { createHash, verify } from 'node:crypto'
import { readFile, rm } from 'node:fs/promises'
import { promisify } from 'node:util'
import { downloadFile, downloadText } from '../download'
import type { Report } from './full-updates'
import { resourcesFolder, updateKeyFile } from './installed-client'
import { unpackUpdate } from './program-folder'

interface Options {
  /** Where the package is stored while it is checked. */
  file: string
  signal: AbortSignal
  report: Report
  /** The package's hash as its feed names it. */
  sha512?: string
}

/** Downloads a package and unpacks its program beside the running one, if it is signed and newer. */
export async function fetchProgram(address: string, options: Options): Promise<void> {
  const { file, signal, report, sha512 } = options
  try {
    await downloadFile(address, file, {
      signal,
      onProgress: info => report({ status: UpdaterStatus.DOWNLOAD, info }),
    })
    const archive = await readFile(file)
    if (sha512 && createHash('sha512').update(archive).digest('base64') !== sha512) {
      throw new Error('the package is not the one that the feed describes')
    }
    await checkSignature(archive, address, signal)
    checkVersion(archive)
    await unpackUpdate(resourcesFolder(), archive)
  } finally {
    await rm(file, { force: true })
  }
  signal.throwIfAborted()
}

/** Throws unless the package is signed with this client's update key. The signature is beside it, as base64. */
export async function checkSignature(
  archive: Uint8Array,
  packageAddress: string,
  signal: AbortSignal,
): Promise<void> {
  const [signature, key] = await Promise.all([
    downloadText(signatureOf(packageAddress), signal),
    readFile(updateKeyFile(), 'utf8'),
  ])
  // Off this thread: an installer is large.
  if (!(await promisify(verify)(null, archive, key, Buffer.from(signature, 'base64')))) {
    throw new Error('the package’s signature does not verify')
  }
}

function signatureOf(packageAddress: string): string {
  const address = new URL(packageAddress)
  address.pathname += '.sig'
  return address.href
}

/** An old package is signed too, and the version that the feed names is not. */
function checkVersion(archive: Uint8Array): void {
  const name = 'app/package.json'
  const manifest = unzipSync(archive, { filter: file => file.name === name })[name]
  const { version } = JSON.parse(strFromU8(manifest ?? new Uint8Array())) as { version: string }
  if (!needsUpdate(version, packageManifest.version)) {
    throw new Error(`the package holds version ${version}, which is not newer`)
  }
}
