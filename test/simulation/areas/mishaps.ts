/*
 * Simulates trouble that is independent of the lesson's course: bad lines, broken connections,
 * crashes, lost power and sleeping computers. Beside it stand the actions by which people recover,
 * such as answering a dialog, starting the client or entering the lesson again. Faults with a
 * duration set their own end on the simulated clock and return at once, so other actions can fall
 * into the time between. The single rule reads the world's log for uncaught errors.
 */
import fc from 'fast-check'
import { action, type Area } from '../story/area'
import { enterLesson, seeded } from '../story/lesson'
import { lineStates } from '../world/line'
import { isOvertaken } from './groups/students'

/**
 * The good state is left out because an action that spoils a line has to change something. It is
 * what the line returns to afterwards.
 */
const badStates = lineStates.filter(state => state !== 'good')
/** One of three or four people. */
const who = fc.nat({ max: 11 })

/** What happens to computers and lines, whatever people are doing. */
export const mishaps: Area = {
  actions: [
    action({ says: 'everybody listens', weight: 20, does: () => {} }),
    action({
      says: ([n, button], { someone }) => `${someone(n).name} presses ${button} in the dialog`,
      choice: fc.tuple(who, fc.constantFrom('知道了', '取消', '关闭', '确定', '确认', '返回')),
      weight: 60,
      // Whoever is asked about a group's answer has to remember the choice.
      can: ({ someone }, [n, button]) =>
        someone(n).modal && !isOvertaken(someone(n)) && someone(n).control(button),
      does: ({ someone }, [n, button]) => someone(n).press(button),
    }),
    action({
      says: (n, { someone }) => `${someone(n).name} enters the lesson again`,
      choice: who,
      weight: 200,
      // Seeing the class in the list means that the person is on the home page, and an open dialog
      // has to be answered first.
      can: ({ someone }, n) => !someone(n).modal && someone(n).find('li', seeded.classroom),
      does: ({ someone }, n) => enterLesson(someone(n)),
    }),
    action({
      says: ([n, state, seconds], { someone }) => `${someone(n).name}'s line is ${state} for ${seconds} s`,
      choice: fc.tuple(who, fc.constantFrom(...badStates), fc.integer({ min: 1, max: 200 })),
      weight: 1,
      // Only a good line is spoiled, so this action doesn't lay a second fault over a first one,
      // whose timer would end it too early.
      can: ({ someone }, [n]) => someone(n).computer.line.state === 'good',
      does({ someone, world }, [n, state, seconds]) {
        const { line } = someone(n).computer
        line.become(state)
        // The line is captured now, and the clock restores it later. With 30 drawn this runs after
        // 30,000 ms, whatever the person has done meanwhile.
        world.clock.after(seconds * 1000, () => line.become('good'))
      },
    }),
    action({
      says: (n, { someone }) => `${someone(n).name}'s connections break without a word`,
      choice: who,
      weight: 1,
      does: ({ someone }, n) => someone(n).computer.line.breakSockets(),
    }),
    action({
      says: (n, { someone }) => `${someone(n).name}'s page crashes`,
      choice: who,
      weight: 1,
      can: ({ someone }, n) => someone(n).computer.page,
      does: ({ someone }, n) => someone(n).computer.crashPage(),
    }),
    action({
      says: ([n, how], { someone }) => `${someone(n).name}'s ${how}`,
      choice: fc.tuple(who, fc.constantFrom('client is killed', 'computer loses its power')),
      weight: 1,
      can: ({ someone }, [n]) => someone(n).computer.isRunning,
      does({ someone }, [n, how]) {
        const { computer } = someone(n)
        if (how === 'client is killed') computer.kill()
        else computer.cutPower()
      },
    }),
    action({
      says: (n, { someone }) => `${someone(n).name} starts the client again`,
      choice: who,
      weight: 100,
      // PowerPoint may have started it in the background.
      can: ({ someone }, n) => !someone(n).computer.isRunning || someone(n).computer.isHidden,
      does: ({ someone }, n) => someone(n).computer.openClient(),
    }),
    action({
      says: ([n, seconds], { someone }) => `${someone(n).name}'s computer sleeps for ${seconds} s`,
      choice: fc.tuple(who, fc.integer({ min: 5, max: 600 })),
      weight: 1,
      // A computer that already sleeps is left out, or the earlier timer would wake it before the
      // newly drawn time is over.
      can: ({ someone }, [n]) => someone(n).computer.isRunning && !someone(n).computer.line.isAsleep,
      does({ someone, world }, [n, seconds]) {
        const { computer } = someone(n)
        computer.sleep()
        // Waking is only scheduled, so the others go on with the lesson while this computer
        // sleeps.
        world.clock.after(seconds * 1000, () => computer.wake())
      },
    }),
  ],
  rules: [
    {
      says: 'No program has an uncaught error',
      // Returns the first matching log line, which serves as the description of the failure, or
      // undefined if there is none.
      broken: ({ world }) => world.log.find(line => line.includes(': Uncaught')),
    },
  ],
}
