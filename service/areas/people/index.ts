/*
 * Seeds the school's people, lists their accounts for the console and offers a control call that
 * renames a person, course or classroom.
 */
import type { Area } from '../../core/area'
import { personNamed, seedPeople } from './seed'

export const people: Area = {
  routes(routes) {
    routes.open('POST', '/_control/rename', ({ world, text, request }) => {
      const { course } = request.fields
      const named = [...world.courses.values(), ...world.classrooms.values()].find(
        ({ name }) => name === course,
      )
      // The person is looked up when no course or classroom has the given name, and an unknown
      // person throws.
      const renamed = named ?? personNamed(world, text('person'))
      renamed.name = text('name')
    })
  },
  seed: seedPeople,
  consoleState: ({ world }) => ({
    people: [...world.people.values()].map(({ id, identityId, name, phone, email, password, note }) => {
      return { id, identityId, name, phone, email, password, note }
    }),
  }),
}
