import type { World } from '../world/world'
import { Person } from './person'

/** Starts the client on a new computer and signs somebody in there. */
export async function signIn(
  world: World,
  name: string,
  computer = `${name}'s computer`,
  system: 'win32' | 'darwin' = 'win32',
): Promise<Person> {
  const person = new Person(name, world.computer(computer, system))
  await person.computer.start()
  await world.pass(3000)
  person.press('确定') // the suggested server
  await world.pass(2000)
  await scanCode(world, person)
  return person
}

/** The code on the login page. */
export const signInCode = (person: Person) => person.find<HTMLImageElement>('.qr img')

/** Signs somebody in with their phone. A computer that is used by many also asks for the digits on it. */
export async function scanCode(world: World, person: Person, isSecond = false): Promise<void> {
  const [, token] = /sign-in\/(.*)\.png/.exec(signInCode(person)!.src)!
  const step = person.find('.code-entry') ? 'scan' : 'confirm'
  const { code, digits = '' } = await world.school.control(step, { token, person: person.name })
  await world.pass(1000)
  // It had just expired, and the page has another.
  if (code && !isSecond && signInCode(person)) return scanCode(world, person, true)
  for (const digit of digits as string) {
    const box = person.find<HTMLInputElement>('.code-entry input:focus:enabled')
    if (box) person.type(digit, box)
    await world.pass(200)
  }
  await world.pass(2000)
}
