/*
 * Moves people between computers by signing them in and out and swapping seats, and checks that no
 * account gets mixed up on the way. Signing out and exchanging share `signOut`, and a visible
 * sign-in code is what tells them that a computer is free. The rules compare three sources with
 * the person who sits there: the name on the home page, the calls in the service's journal, and
 * the keys in the computer's memory.
 */
import fc from 'fast-check'
import { scanCode, signInCode } from '../people/arriving'
import type { Person } from '../people/person'
import { wish } from '../people/wishes'
import { action, memory, type Area } from '../story/area'
import type { Lesson } from '../story/lesson'

const anybody = fc.nat({ max: 11 })
/**
 * Undefined when there is no such element, which the rule below takes for agreement.
 */
const ownName = (person: Person) => person.find('.home-side .who')?.textContent?.trim()

/** The newest entry of the service's journal that has been checked. */
const checked = memory(
  () => ({ last: 0 }),
  ({ world }) => world,
)

/** Those whose line has failed meanwhile: the service may have signed them out, which they notice later. */
export const halfSignedOut = memory(
  () => new Set<Person>(),
  ({ world }) => world,
)

/**
 * True means that the sign-in code is showing three seconds after the confirmation. False doesn't
 * mean that nothing was pressed: the wish may stand already, and the person may be among
 * `halfSignedOut`.
 */
async function signOut(lesson: Lesson, person: Person): Promise<boolean> {
  if (person.modal || !(await person.pressInTurn('退出', '确认'))) return false
  wish(lesson, person, 'to be signed out', () => signInCode(person) || person.sees.includes('网络'))
  await lesson.world.pass(3000)
  if (!signInCode(person)) halfSignedOut(lesson).add(person)
  return Boolean(signInCode(person))
}

/** People who use a computer one after the other. */
export const desks: Area = {
  actions: [
    action({
      says: (n, { someone }) => `${someone(n).name} signs out`,
      choice: anybody,
      weight: 5,
      can: ({ someone }, n) => !someone(n).modal && someone(n).control('退出'),
      does: (lesson, n) => signOut(lesson, lesson.someone(n)),
    }),
    action({
      says: (n, { someone }) => `${someone(n).name} signs in`,
      choice: anybody,
      weight: 150,
      can: ({ someone }, n) => signInCode(someone(n)),
      async does(lesson, n) {
        const person = lesson.someone(n)
        // The code has expired.
        if (person.find('.qr [role=status]')) await person.pressInTurn('点击刷新')
        // Refreshing may not have brought a code, and without one there is nothing to scan.
        if (!signInCode(person)) return
        // Whoever starts a lesson from PowerPoint chooses its class next.
        wish(lesson, person, 'to be signed in', () => /^\/(index|class-opening)$/.test(person.route))
        await scanCode(lesson.world, person)
      },
    }),
    action({
      says: ([n, m], { someone }) => `${someone(n).name} and ${someone(m).name} exchange their computers`,
      choice: fc.tuple(anybody, anybody),
      weight: 20,
      // Both numbers may lead to the same person, who can't exchange with themselves. Each of the
      // two must be signed out already or be able to reach the button for it.
      can: ({ someone }, [n, m]) =>
        someone(n) !== someone(m) &&
        [someone(n), someone(m)].every(one => signInCode(one) || (!one.modal && one.control('退出'))),
      async does(lesson, [n, m]) {
        const [one, other] = [lesson.someone(n), lesson.someone(m)]
        // One after the other: if the second can't sign out, nobody moves, and the first stays
        // signed out at the old place.
        for (const person of [one, other]) if (!signInCode(person) && !(await signOut(lesson, person))) return
        // Kept before anybody moves, since the first `sitAt` may change what `one.computer` gives.
        const { computer } = one
        one.sitAt(other.computer)
        other.sitAt(computer)
      },
    }),
  ],
  rules: [
    {
      says: 'Everybody sees their own name on the home page',
      betweenLessons: true,
      broken({ people }) {
        const other = people.find(one => (ownName(one) ?? one.name) !== one.name)
        return other && `${other.name} sees ${ownName(other)}`
      },
    },
    {
      says: 'Nobody acts as somebody else',
      betweenLessons: true,
      broken(lesson) {
        const calls = lesson.world.school.service.journal.read(checked(lesson).last)
        // Without new entries the mark stays where it was. It moves before the loop, so it has
        // passed a call even if that call breaks the rule.
        checked(lesson).last = calls.at(-1)?.n ?? checked(lesson).last
        for (const call of calls) {
          if (call.kind !== 'request' || !call.person) continue
          const caller = lesson.people.find(
            ({ computer }) => computer.name === call.headers['x-forwarded-for'],
          )
          // A call from before the caller sat down belongs to whoever had the computer earlier:
          // with `satDownAt` 5000, one at 4000 is skipped.
          if (caller && caller.name !== call.person && caller.satDownAt <= call.time)
            return `${caller.name} called ${call.path} as ${call.person}`
        }
        return undefined
      },
    },
    {
      says: 'Whoever has signed out has left no key to the account',
      betweenLessons: true,
      broken({ people, world: { school } }) {
        const service = school.service.worldOf(0)!
        const { sessions, bearers } = school.code.signIn.signInOf(service)
        // Pairs of a key and its owner's name. People may hold their own keys, so a key counts
        // below if it belongs to somebody else.
        const keys = [...sessions, ...bearers].map(([key, { personId }]) => [
          key,
          service.people.get(personId)!.name,
        ])
        for (const person of people) {
          const memory = person.computer.readMemory()
          const found = keys.find(([key, name]) => name !== person.name && memory.includes(key!))
          if (found) return `${person.name} sits at a computer that has one of ${found[1]}`
        }
        return undefined
      },
    },
  ],
}
