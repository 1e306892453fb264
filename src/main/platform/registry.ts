import { app } from '@/shell'
import { readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { run } from './run'

export type RegistryValues = Record<string, string | number>

/** The values of a key; empty if the key does not exist. */
export async function readRegistry(key: string): Promise<RegistryValues> {
  if (process.platform !== 'win32') return (await readRegistryFile())[key] ?? {}
  // The program fails for a key that does not exist, and says why in the system's language.
  const listing = await run('reg', 'query', key, ...nativeView()).catch(() => '')
  return readListing(listing)
}

/** Numbers become a DWORD, strings a REG_SZ. */
export async function writeRegistry(key: string, values: RegistryValues): Promise<void> {
  if (process.platform !== 'win32') {
    const registry = await readRegistryFile()
    registry[key] = { ...registry[key], ...values }
    return writeFile(registryFile(), JSON.stringify(registry, null, 2))
  }
  for (const [name, value] of Object.entries(values)) {
    const type = typeof value === 'number' ? 'REG_DWORD' : 'REG_SZ'
    await run('reg', 'add', key, '/v', name, '/t', type, '/d', String(value), '/f', ...nativeView())
  }
}

/** Always the 64-bit view of the registry, also from a 32-bit process. */
const nativeView = () => (process.arch === 'x64' || process.env['PROCESSOR_ARCHITEW6432'] ? ['/reg:64'] : [])

/** "    ConfigIndex    REG_DWORD    0x4" */
export function readListing(listing: string): RegistryValues {
  const lines = listing.matchAll(/^ {4}(.+?) {4}(REG_\w+) {4}(.*?)\r?$/gm)
  return Object.fromEntries(
    [...lines].map(([, name = '', type, value = '']) => [name, type === 'REG_DWORD' ? Number(value) : value]),
  )
}

/** Elsewhere a file takes the registry's place: values by name, by the path of their key. */
const registryFile = () => join(app.getPath('userData'), 'registry.json')

async function readRegistryFile(): Promise<Record<string, RegistryValues>> {
  try {
    return JSON.parse(await readFile(registryFile(), 'utf8')) as Record<string, RegistryValues>
  } catch {
    return {}
  }
}
