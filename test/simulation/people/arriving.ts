import type { World } from '../world/world'
import { Person } from './person'

/** Starts the client on a new computer and signs somebody in there with their phone. */
export async function signIn(world: World, name: string, computer = `${name}'s computer`): Promise<Person> {
  const person = new Person(name, world.computer(computer))
  await person.computer.start()
  await world.pass(3000)
  person.press('确定') // the suggested server
  await world.pass(2000)
  const { src } = person.find<HTMLImageElement>('.qr img')!
  const [, token] = /sign-in\/(.*)\.png/.exec(src)!
  await world.school.control('confirm', { token, person: name })
  await world.pass(3000)
  return person
}
