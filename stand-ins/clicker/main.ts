/**
 * Plays the answer-clicker tool. The station counts as plugged in while the file that SIMULATED_STATION names holds
 * a MAC address; without that variable it is this machine's first network adapter.
 */
import { existsSync, readFileSync } from 'node:fs'
import { networkInterfaces } from 'node:os'

let isCreated = false

export const NodeCreateQClickToolObj = () => void (isCreated = true)
export const NodeDestroyQClickToolObj = () => void (isCreated = false)

export function NodeGetNetCardMacAdress(description: string): string {
  if (!isCreated) throw new Error('The tool object does not exist.')
  return description.startsWith('LAN9500A ') ? stationMac().toUpperCase().replaceAll(':', '-') : ''
}

function stationMac(): string {
  const file = process.env['SIMULATED_STATION']
  if (file) return existsSync(file) ? readFileSync(file, 'utf8').trim() : ''
  const entries = Object.values(networkInterfaces()).flat()
  return (entries.find(entry => !entry?.internal) ?? entries[0])?.mac ?? ''
}
