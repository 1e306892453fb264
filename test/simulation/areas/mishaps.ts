import fc from 'fast-check'
import { action, type Area } from '../story/area'
import { enterLesson, seeded } from '../story/lesson'
import { lineStates } from '../world/line'

const badStates = lineStates.filter(state => state !== 'good')
const who = fc.nat({ max: 2 })

/** What happens to computers and lines, whatever people are doing. */
export const mishaps: Area = {
  actions: [
    action({ says: 'everybody listens', weight: 20, does: () => {} }),
    action({
      says: ([n, button], { people }) => `${people[n]!.name} presses ${button} in the dialog`,
      choice: fc.tuple(who, fc.constantFrom('知道了', '取消', '关闭', '确定')),
      weight: 60,
      can: ({ people }, [n, button]) => people[n]!.modal && people[n]!.control(button),
      does: ({ people }, [n, button]) => people[n]!.press(button),
    }),
    action({
      says: (n, { people }) => `${people[n]!.name} enters the lesson again`,
      choice: who,
      weight: 200,
      can: ({ people }, n) => people[n]!.find('li', seeded.classroom),
      does: ({ people }, n) => enterLesson(people[n]!),
    }),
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
    action({
      says: (n, { people }) => `${people[n]!.name}'s page crashes`,
      choice: who,
      weight: 1,
      can: ({ people }, n) => people[n]!.computer.page,
      does: ({ people }, n) => people[n]!.computer.crashPage(),
    }),
    action({
      says: ([n, how], { people }) => `${people[n]!.name}'s ${how}`,
      choice: fc.tuple(who, fc.constantFrom('client is killed', 'computer loses its power')),
      weight: 1,
      can: ({ people }, [n]) => people[n]!.computer.isRunning,
      does({ people }, [n, how]) {
        const { computer } = people[n]!
        if (how === 'client is killed') computer.kill()
        else computer.cutPower()
      },
    }),
    action({
      says: (n, { people }) => `${people[n]!.name} starts the client again`,
      choice: who,
      weight: 100,
      can: ({ people }, n) => !people[n]!.computer.isRunning,
      does: ({ people }, n) => people[n]!.computer.start(),
    }),
    action({
      says: ([n, seconds], { people }) => `${people[n]!.name}'s computer sleeps for ${seconds} s`,
      choice: fc.tuple(who, fc.integer({ min: 5, max: 600 })),
      weight: 1,
      can: ({ people }, [n]) => people[n]!.computer.isRunning && !people[n]!.computer.line.isAsleep,
      does({ people, world }, [n, seconds]) {
        const { computer } = people[n]!
        computer.sleep()
        world.clock.after(seconds * 1000, () => computer.wake())
      },
    }),
  ],
  rules: [
    {
      says: 'No program has an uncaught error',
      broken: ({ world }) => world.log.find(line => line.includes(': Uncaught')),
    },
  ],
}
