import type { Area } from '../../core/area'
import { personNamed, seedPeople } from './seed'

export const people: Area = {
  routes(routes) {
    routes.open('POST', '/_control/rename', ({ world, text }) => {
      personNamed(world, text('person')).name = text('name')
    })
  },
  seed: seedPeople,
  consoleState: ({ world }) => ({
    people: [...world.people.values()].map(({ id, identityId, name, phone, email, password, note }) => {
      return { id, identityId, name, phone, email, password, note }
    }),
  }),
}
