/** The answer devices. Their base station is a USB network adapter, which works only with a fixed address. */
import type { StationAdapter } from '@/shared/channels/devices'
import { networkInterfaces } from 'node:os'
import { run } from '../platform/run'

/** What the native answer-clicker tool exports. */
export interface ClickerTool {
  NodeCreateQClickToolObj(): unknown
  /** Upper-case digits, separated by "-" or ":". Empty if the system has no such adapter. */
  NodeGetNetCardMacAdress(description: string): string
  NodeDestroyQClickToolObj(): unknown
  /**
   * Opens a race on the devices. Each press of the rush key is reported by its student's school
   * number. The next race may open without a `stopRush` in between.
   */
  startRush?(onPress: (schoolNumber: string) => void): unknown
  stopRush?(): unknown
}

const adapterDescription = 'LAN9500A USB 2.0 to Ethernet 10/100 Adapter'
const ipAddress = '192.168.234.10'

type Interfaces = Partial<Record<string, { mac: string; family: string; address: string }[]>>

export function findStation(
  tool: ClickerTool,
  interfaces: Interfaces = networkInterfaces(),
): StationAdapter | null {
  let mac: string
  tool.NodeCreateQClickToolObj()
  try {
    mac = tool.NodeGetNetCardMacAdress(adapterDescription)?.replaceAll('-', ':')
  } finally {
    tool.NodeDestroyQClickToolObj()
  }
  for (const [networkName, entries = []] of Object.entries(interfaces)) {
    if (!entries.some(entry => entry.mac.toUpperCase() === mac)) continue
    const authorized = entries.some(({ family, address }) => family === 'IPv4' && address === ipAddress)
    return { networkName, authorized }
  }
  return null
}

/** netsh's arguments. Without a gateway in them the adapter gets none. */
const netshArguments = (networkName: string) => [
  ...['interface', 'ipv4', 'set', 'address', `name=${networkName}`],
  ...['source=static', `address=${ipAddress}`, 'mask=255.255.255.0'],
]

/**
 * The script that starts netsh with administrator rights. `Start-Process` joins its list with spaces, so the name is
 * quoted for netsh's command line first; then every argument is quoted for PowerShell, which also takes the
 * typographic single quotes for quotes.
 */
export function elevatedNetsh(networkName: string): string {
  // Backslashes are special only before a quote, the closing one included.
  const quotedName = `"${networkName.replace(/\\+(?="|$)/g, '$&$&').replaceAll('"', '\\"')}"`
  const list = netshArguments(quotedName).map(argument => `'${argument.replace(/['‘-‛]/g, '$&$&')}'`)
  return `Start-Process netsh -ArgumentList ${list.join(',')} -Verb RunAs -WindowStyle Hidden -PassThru -ErrorAction Stop`
}

/** Resolves once netsh has been started, on Windows before it has finished. Rejects if the rights are refused. */
export async function setStationAddress(networkName: string): Promise<void> {
  if (process.platform !== 'win32') return void (await run('pkexec', 'netsh', ...netshArguments(networkName)))
  const script = Buffer.from(elevatedNetsh(networkName), 'utf16le').toString('base64')
  await run('powershell', '-NoProfile', '-EncodedCommand', script)
}
