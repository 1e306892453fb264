import type { Session } from 'electron'
import type { EventEmitter } from 'node:events'
import { Emitter } from './events'
import { ShellCookies } from './cookies'
import { runtime } from './runtime'
import { ShellWebRequest } from './web-request'

type CertificateProc = Parameters<Session['setCertificateVerifyProc']>[0]
type PermissionHandler = Parameters<Session['setPermissionRequestHandler']>[0]

const storages = {
  cookies: 'cookies',
  filesystem: 'file_systems',
  indexdb: 'indexeddb',
  localstorage: 'local_storage',
  shadercache: 'shader_cache',
  serviceworkers: 'service_workers',
  cachestorage: 'cache_storage',
} as const

/**
 * The browser has one profile, so all sessions share cookies and storage. What embedded pages of another
 * partition must not share is a matter of Electron; rules of every session apply to every page.
 */
export class ShellSession
  extends Emitter
  implements Partial<Omit<Session, keyof EventEmitter | 'cookies' | 'webRequest'>>
{
  readonly cookies = new ShellCookies()
  readonly webRequest = new ShellWebRequest()
  verifyCertificate: CertificateProc = null
  askPermission: PermissionHandler = null

  constructor(readonly partition: string) {
    super()
  }

  setCertificateVerifyProc(proc: CertificateProc): void {
    this.verifyCertificate = proc
  }

  setPermissionRequestHandler(handler: PermissionHandler): void {
    this.askPermission = handler
  }

  async clearStorageData(options: Parameters<Session['clearStorageData']>[0] = {}): Promise<void> {
    const storageTypes = options.storages?.map(name => storages[name]).join(',') ?? 'all'
    // Clearing another partition must not take the teacher's own data with it.
    if (this.partition && !options.origin) return
    const page = await runtime().browser.hiddenPage
    await page.send('Storage.clearDataForOrigin', { origin: options.origin ?? '*', storageTypes })
  }
}

const sessions = new Map<string, ShellSession>()

function fromPartition(partition: string): ShellSession {
  let session = sessions.get(partition)
  if (!session) sessions.set(partition, (session = new ShellSession(partition)))
  return session
}

export const session = {
  get defaultSession(): ShellSession {
    return fromPartition('')
  },
  fromPartition,
}
