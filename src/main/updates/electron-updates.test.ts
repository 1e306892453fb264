/*
 * Runs the real Windows updater of electron-updater against a local HTTP feed and checks which
 * installers a download accepts. Each case fills the shared table of served files, lets the client
 * check the feed, and then downloads. The temporary folder holds the updater's configuration and
 * the public half of the key pair that signs the installers.
 */
import { packageManifest } from '@/shared/manifest'
import { createHash, generateKeyPairSync, sign } from 'node:crypto'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { createServer, request } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, it, vi } from 'vitest'

const folder = mkdtempSync(join(tmpdir(), 'installer-'))
const { publicKey, privateKey } = generateKeyPairSync('ed25519')

/** What the feed serves. */
const files: Record<string, string | Buffer> = {}
/**
 * Looks content up by path: "/latest.yml" becomes the key 'latest', "/setup.exe" stays
 * 'setup.exe', and a path without an entry gets 404.
 */
const feed = createServer(({ url = '' }, response) => {
  // The description's name differs from system to system.
  const content = files[new URL(url, 'http://feed').pathname.slice(1).replace(/^latest.*/, 'latest')]
  response.writeHead(content === undefined ? 404 : 200).end(content)
})
/**
 * A function, because the port is known only once the server listens.
 */
const feedAddress = () => `http://127.0.0.1:${(feed.address() as AddressInfo).port}/`

vi.mock('@/shell', () => ({ autoUpdater: {}, net: { fetch } }))
vi.mock('./feed', () => ({ feedAddress: () => feedAddress() }))
vi.mock('./installed-client', () => ({ updateKeyFile: () => join(folder, 'key.pem') }))
vi.mock('../lumo', () => ({ lumo: {} }))

/** The updater of Windows, on a computer without PowerShell. */
vi.mock('electron-updater', async importOriginal => {
  const { default: updater } = await importOriginal<{ default: typeof import('electron-updater') }>()
  const { ElectronHttpExecutor } = await import('electron-updater/out/electronHttpExecutor')
  const { NsisUpdater, CancellationToken } = updater
  const autoUpdater = new NsisUpdater(null, {
    version: packageManifest.version,
    name: 'client',
    isPackaged: true,
    appUpdateConfigPath: join(folder, 'app-update.yml'),
    userDataPath: folder,
    baseCachePath: folder,
    whenReady: async () => {},
    relaunch() {},
    quit() {},
    onQuit() {},
  })
  // The executor would send its requests through Electron's net module, which plain Node lacks.
  const httpExecutor = Object.assign(new ElectronHttpExecutor(), { createRequest: request })
  Object.assign(autoUpdater, { httpExecutor })
  return { default: { autoUpdater, NsisUpdater, CancellationToken } }
})

beforeAll(async () => {
  writeFileSync(join(folder, 'key.pem'), publicKey.export({ type: 'spki', format: 'pem' }))
  // JSON is also valid YAML. Without a publisherName the updater would skip the signature check,
  // and with it the function that the client puts in its place.
  writeFileSync(join(folder, 'app-update.yml'), JSON.stringify({ publisherName: ['School'] }))
  await new Promise<void>(resolve => feed.listen(0, '127.0.0.1', resolve))
})
afterAll(() => {
  feed.close()
  rmSync(folder, { recursive: true })
})

/** An installer's version block, with some content after it. */
function installer(version: string, content: string): Buffer {
  // The offsets match those that versionOf reads, counted from the marker. '99.0.0' puts 99 at 52,
  // and the zero left at 54 makes it read as 99.0.0.0.
  const numbers = Buffer.alloc(60)
  const [major = 0, minor = 0, patch = 0] = version.split('.').map(Number)
  numbers.writeUInt16LE(major, 52)
  numbers.writeUInt16LE(minor, 50)
  numbers.writeUInt16LE(patch, 56)
  Buffer.from('VS_VERSION_INFO', 'utf16le').copy(numbers)
  return Buffer.concat([numbers, Buffer.from(content)])
}

const signed = installer('99.0.0', 'signed')
// After the name come the served installer, the bytes that get signed, and a part of the expected
// error. The old installer is built twice with equal bytes, so its signature verifies and its
// version alone gets it refused.
it.each([
  ['refuses an unsigned installer', installer('99.0.0', 'unsigned'), undefined, '404'],
  ['refuses a signature of another one', installer('99.0.0', 'other'), signed, 'does not verify'],
  ['refuses an old one that is signed', installer('1.0.0', 'old'), installer('1.0.0', 'old'), 'not newer'],
  ['takes a newer one that is signed', signed, signed, undefined],
])('%s, also where PowerShell is blocked', async (_case, content, signedContent, refusal) => {
  const sha512 = createHash('sha512').update(content).digest('base64')
  // The feed offers 99.0.0 with a matching hash in each case, so neither the library's version
  // comparison nor its hash check stops the download first.
  const offer = { version: '99.0.0', files: [{ url: 'setup.exe', sha512, size: content.length }] }
  Object.assign(files, { latest: JSON.stringify(offer), 'setup.exe': content })
  // The table outlives a case, so an earlier signature must go. Its absence gives the 404 that the
  // unsigned case expects.
  delete files['setup.exe.sig']
  if (signedContent) files['setup.exe.sig'] = sign(null, signedContent, privateKey).toString('base64')

  for (const level of ['log', 'error'] as const) vi.spyOn(console, level).mockImplementation(() => {})
  // Imported here because the mock of electron-updater uses the temporary folder, which a static
  // import would reach before it exists.
  const { electronUpdates } = await import('./electron-updates')
  const updates = electronUpdates(() => {})
  await updates.check()
  const downloaded = updates.download(new AbortController().signal).then(
    () => undefined,
    (error: Error) => error.message,
  )
  if (refusal) expect(await downloaded).toContain(refusal)
  else expect(await downloaded).toBeUndefined()
})
