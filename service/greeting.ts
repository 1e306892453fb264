/*
 * Builds the lines of text that tell a newcomer how to sign in and where the phone and console
 * pages are. The accounts come from the given world, and the page links are built on the given
 * address.
 */
import { serverList } from '@/shared/service-constants'
import type { World } from './core/world'

/** The first steps, for somebody who has just started client and service. */
export function greeting(world: World, address: string): string[] {
  // Only people with a note are listed. There must be at least one, because the first one's
  // password is printed for the whole list.
  const accounts = [...world.people.values()].filter(({ note }) => note)
  const [server] = serverList
  return [
    `1. In the client, confirm the server "${server.name}" ("${server.enName}" in English). Click the icon at the QR code's top right.`,
    `2. Sign in with a phone number or e-mail address and the password ${accounts[0]!.password}:`,
    ...accounts.map(({ phone, email, name, note }) => `     ${phone}  ${email.padEnd(17)} ${name}: ${note}`),
    '3. Open the first lesson on the home page. Students join it from the phone page, with "Scan" (扫一扫).',
    `   Phone    ${address}/phone/  (each tab is one person's phone; it also scans the login page's QR code)`,
    `   Console  ${address}/_control/  (lets a whole class in, shows the log, injects faults)`,
  ]
}
