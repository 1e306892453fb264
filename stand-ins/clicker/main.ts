/**
 * Plays the answer-clicker tool. The station counts as plugged in while the file that SIMULATED_STATION names holds
 * a MAC address; without that variable it is this machine's first network adapter. During a race, a request to a
 * loopback port presses a student's rush key.
 */
import { existsSync, readFileSync } from 'node:fs'
import { createServer } from 'node:http'
import { networkInterfaces } from 'node:os'
import { text } from 'node:stream/consumers'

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

let onPress: ((schoolNumber: string) => void) | undefined
export const startRush = (callback: (schoolNumber: string) => void) => void (onPress = callback)
export const stopRush = () => void (onPress = undefined)

const server = createServer((request, response) => {
  if (!onPress) return void response.writeHead(503).end('No race is open.\n')
  void text(request).then(schoolNumber => {
    onPress?.(schoolNumber)
    response.end()
  })
})
server.on('error', error => console.error('The simulated clickers take no presses:', error))
server.listen(Number(process.env['SIMULATED_CLICKERS_PORT'] ?? 7422), '127.0.0.1').unref()
