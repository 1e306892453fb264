import { serverList } from '@/shared/service-constants'
import type { World } from './core/world'

/** The first steps, for somebody who has just started client and service. */
export function greeting(world: World, address: string): string[] {
  const accounts = [...world.people.values()].filter(({ note }) => note)
  const server = serverList.find(({ index }) => index === world.edition)?.name
  return [
    `1. In the client, choose the server "${server}", then the account form in the corner of the login page.`,
    `2. Sign in with a phone number or e-mail address and the password ${accounts[0]!.password}:`,
    ...accounts.map(({ phone, email, name, note }) => `     ${phone}  ${email.padEnd(17)} ${name}: ${note}`),
    '3. Open the lesson on the home page. Students join it from the phone page, with "Scan".',
    `   Phone    ${address}/phone/  (each tab is one person's phone; it also scans the login page's QR code)`,
    `   Console  ${address}/_control/  (lets a whole class in, shows the log, injects faults)`,
  ]
}
