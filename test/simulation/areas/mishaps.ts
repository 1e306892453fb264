import fc from 'fast-check'
import { action, type Area } from '../story/area'
import { lineStates } from '../world/line'

const badStates = lineStates.filter(state => state !== 'good')
const who = fc.nat({ max: 2 })

/** What happens to computers and lines, whatever people are doing. */
export const mishaps: Area = {
  actions: [
    action({
      says: ([n, state, seconds], { people }) => `${people[n]!.name}'s line is ${state} for ${seconds} s`,
      choice: fc.tuple(who, fc.constantFrom(...badStates), fc.integer({ min: 1, max: 200 })),
      weight: 1,
      can: ({ people }, [n]) => people[n]!.computer.line.state === 'good',
      does({ people, world }, [n, state, seconds]) {
        const { line } = people[n]!.computer
        line.become(state)
        world.clock.after(seconds * 1000, () => line.become('good'))
      },
    }),
    action({
      says: (n, { people }) => `${people[n]!.name}'s connections break without a word`,
      choice: who,
      weight: 1,
      does: ({ people }, n) => people[n]!.computer.line.breakSockets(),
    }),
  ],
  rules: [
    {
      says: 'No program has an uncaught error',
      broken: ({ world }) => world.log.find(line => line.includes(': Uncaught')),
    },
  ],
}
