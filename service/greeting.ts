import type { World } from './core/world'

/** For somebody who has just started everything: whom he can be, and where the rest is. */
export function greeting(world: World, address: string): string[] {
  const accounts = [...world.people.values()].filter(({ note }) => note)
  return [
    `Sign in with a phone number or e-mail address and the password ${accounts[0]!.password}:`,
    ...accounts.map(({ phone, email, name, note }) => `  ${phone}  ${email.padEnd(17)} ${name}: ${note}`),
    'Or scan the QR code, here or with the phone page:',
    `  Phone    ${address}/phone/`,
    `  Console  ${address}/_control/`,
  ]
}
