import { packageManifest } from '@/shared/manifest'
import { createHash, generateKeyPairSync } from 'node:crypto'
import type { ServerResponse } from 'node:http'
import { setTimeout as sleep } from 'node:timers/promises'
import { fileURLToPath } from 'node:url'
import { packUpdate, signUpdate } from '../../scripts/update-package'
import { ServiceError } from '../core/errors'

/** The version on offer, and a fault to inject into its download. */
export interface Offer {
  version: 'none' | 'minor' | 'major'
  fault?: 'signature' | 'cut' | 'old'
  /** How long a download takes, in milliseconds. */
  takes: number
}

interface Package {
  archive: Buffer
  signature: string
}

const nothingNew: Offer = { version: 'none', takes: 2000 }

/** The project root is two folders up, both from the source and from the built service. */
const root = fileURLToPath(new URL('../..', import.meta.url))

const untrustedKey = () =>
  generateKeyPairSync('ed25519').privateKey.export({ type: 'pkcs8', format: 'pem' }).toString()

/** The update feed. It offers the locally built client under a newer version number. */
export class Updates {
  offer = nothingNew
  private readonly packages = new Map<string, Promise<Package>>()

  /** `key` signs the packages. Without it clients reject the signature. */
  constructor(private readonly key = untrustedKey()) {}

  reset(): void {
    this.offer = nothingNew
  }

  get version(): string {
    const [major = 0, minor = 0] = packageManifest.version.split('.').map(Number)
    if (this.offer.version === 'none') return packageManifest.version
    return this.offer.version === 'major' ? `${major + 1}.0.0` : `${major}.${minor + 1}.0`
  }

  /** Every feed file (`*.yml`) describes the same package. */
  async answer(response: ServerResponse, path: string): Promise<void> {
    // Every client asks at its start, and packing takes seconds. No client downloads the version that it has.
    if (this.offer.version === 'none' && path.endsWith('.yml')) {
      return void response.end(this.describe(Buffer.alloc(0)))
    }
    const { archive, signature } = await this.package(
      this.offer.fault === 'old' ? packageManifest.version : this.version,
    )
    if (path.endsWith('.yml')) return void response.end(this.describe(archive))
    if (path.endsWith('.zip.sig')) {
      return void response.end(
        this.offer.fault === 'signature' ? signUpdate(archive, untrustedKey()) : signature,
      )
    }
    if (!path.endsWith('.zip')) throw new ServiceError(404, 'no such file', { status: 404 })
    response.writeHead(200, { 'Content-Type': 'application/zip', 'Content-Length': archive.length })
    await this.send(response, archive)
  }

  private async send(response: ServerResponse, archive: Buffer): Promise<void> {
    const pieces = 40
    const size = Math.ceil(archive.length / pieces)
    for (let piece = 0; piece < pieces && !response.destroyed; piece++) {
      if (this.offer.fault === 'cut' && piece === pieces / 2) return void response.destroy()
      response.write(archive.subarray(piece * size, (piece + 1) * size))
      await sleep(this.offer.takes / pieces)
    }
    response.end()
  }

  private describe(archive: Buffer): string {
    const sha512 = createHash('sha512').update(archive).digest('base64')
    const file = { url: `lumora-${this.version}.zip`, sha512, size: archive.length }
    // JSON is YAML too.
    return JSON.stringify({
      version: this.version,
      files: [file],
      releaseName: packageManifest.releaseName,
      releaseNotes: packageManifest.releaseNotes,
      releaseDate: new Date().toISOString(),
    })
  }

  private package(version: string): Promise<Package> {
    let made = this.packages.get(version)
    if (!made) this.packages.set(version, (made = this.pack(version)))
    return made
  }

  private async pack(version: string): Promise<Package> {
    const renumber = (name: string, content: Buffer) =>
      /\.(js|cjs|json)$/.test(name)
        ? Buffer.from(content.toString().replaceAll(packageManifest.version, version))
        : content
    const archive = Buffer.from(await packUpdate(root, renumber))
    return { archive, signature: signUpdate(archive, this.key) }
  }
}
