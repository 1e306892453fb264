import { lumo } from './lumo'
import { readRegistry, writeRegistry, type RegistryValues } from './platform/registry'

const machineKey = 'HKLM\\SOFTWARE\\Lumora'
const userKey = 'HKCU\\SOFTWARE\\Lumora'

/**
 * Index of the server that the computer was set up for, -1 for none. Of two settings the newer one wins, and
 * without a timestamp the machine-wide one wins.
 */
export function chooseServer(machine: RegistryValues, user: RegistryValues): number {
  const [machineTime, userTime] = [machine, user].map(({ ConfigIndexDateTime }) => ConfigIndexDateTime)
  const index =
    machineTime && userTime
      ? Number(
          (Date.parse(String(machineTime)) > Date.parse(String(userTime)) ? machine : user)['ConfigIndex'] ??
            0,
        )
      : Number(machine['ConfigIndex'] ?? user['ConfigIndex'] ?? -1)
  // A cleared choice is stored as -1, which reads back as the largest number there is.
  return index > 100_000 ? -1 : index
}

/** Reads the computer's choice into the settings of all windows. */
export async function getDefaultServer(): Promise<number> {
  const [machine, user] = await Promise.all([machineKey, userKey].map(readRegistry))
  const defaultServer = chooseServer(machine!, user!)
  if (!Number.isNaN(defaultServer)) {
    lumo.store.dispatch('setNormalSet', { defaultServer })
    console.log('Lumora Default Server:', defaultServer)
  }
  return defaultServer
}

export const setDefaultServer = (index: number): Promise<void> =>
  writeRegistry(userKey, { ConfigIndex: index, ConfigIndexDateTime: new Date().toISOString() })
