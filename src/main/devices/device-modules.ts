import { deployment } from '@/shared/deployment'
import { platformProfile } from '@/shared/platform'
import { app } from '@/shell'
import { createRequire } from 'node:module'
import { resolve } from 'node:path'
import { pathToFileURL } from 'node:url'

type Device = keyof typeof deployment.deviceModules

/** A client that runs from its source takes simulated devices from these variables. */
const overrides = { penSdk: 'LUMORA_PEN_SDK', clickerTool: 'LUMORA_CLICKER_TOOL' } as const

const fromSource = (variable: string) => (app.isPackaged ? undefined : process.env[variable])
const overrideOf = (device: Device) => fromSource(overrides[device])

/** The deployment's flags. A simulated device turns its feature on. */
export const deviceFlags = () => ({
  digitalPen: deployment.featureFlags.digitalPen || Boolean(overrideOf('penSdk')),
  vote: deployment.featureFlags.vote || Boolean(overrideOf('clickerTool')),
  externalLive: deployment.featureFlags.externalLive || Boolean(fromSource('LUMORA_EXTERNAL_LIVE')),
})

/** Returns undefined, with a log line, if the deployment names no module or it cannot be loaded. */
export async function loadDeviceModule<Module>(device: Device): Promise<Module | undefined> {
  const name = overrideOf(device) ?? deployment.deviceModules[device]
  if (!name || platformProfile() !== 'win32') return void console.log(`[${device}] no device is installed`)
  try {
    const file = resolve(app.getAppPath(), name)
    // Only `require` loads native code.
    if (file.endsWith('.node')) return createRequire(import.meta.url)(file) as Module
    return (await import(/* @vite-ignore */ pathToFileURL(file).href)) as Module
  } catch (error) {
    return void console.error(`[${device}] exception:%s`, error)
  }
}
