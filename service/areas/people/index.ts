import type { Area } from '../../core/area'
import { seedPeople } from './seed'

export const people: Area = {
  seed: seedPeople,
  consoleState: ({ world }) => ({
    people: [...world.people.values()].map(({ id, identityId, name, phone, email, password, note }) => {
      return { id, identityId, name, phone, email, password, note }
    }),
  }),
}
