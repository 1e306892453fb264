/*
 * Plays random disturbances on the computers of three people: displays come and go, the main
 * window is minimised, the screen is locked. `choice` draws the arguments, `can` reads from the
 * computer's present state whether the event is possible, and `does` plays it on that person's
 * `electron`, relying on what `can` has checked. Two rules go with them; `broken` gives a message
 * for a breach and something falsy otherwise.
 */
import fc from 'fast-check'
import type { DisplaySpec } from '../electron'
import type { Person } from '../people/person'
import { action, type Area } from '../story/area'
import { wishes } from './shown/seen'

/**
 * An index into `people`, 0 to 2, so at least three people must exist for the `people[n]!` below.
 */
const who = fc.nat({ max: 2 })

/**
 * Only the size is used as it stands: connecting replaces `id` and `x`.
 */
const projector: DisplaySpec = { id: 2, bounds: { x: 1536, y: 0, width: 1920, height: 1080 } }
/**
 * Both stand for the same 1920 x 1080 pixels: 1536 * 1.25 = 1920 and 864 * 1.25 = 1080.
 */
const resolutions = {
  '1536 x 864': { bounds: { x: 0, y: 0, width: 1536, height: 864 }, scaleFactor: 1.25 },
  '1920 x 1080': { bounds: { x: 0, y: 0, width: 1920, height: 1080 }, scaleFactor: 1 },
}

const mainWindow = ({ computer }: Person) => (computer.isAsleep ? undefined : computer.mainWindow)
/**
 * Empty while the computer is asleep or has no main window, so that neither `length === 1` nor
 * `length === 2` holds and the display actions are ruled out.
 */
const displaysOf = ({ computer }: Person) =>
  mainWindow({ computer } as Person) ? computer.electron.getDisplays() : []
const isInLesson = ({ route }: Person) => route === '/teacher' || route.startsWith('/student')

/** Windows and displays: they come and go, whatever people are doing. */
export const windows: Area = {
  actions: [
    action({
      says: (n, { people }) => `${people[n]!.name} connects a projector`,
      choice: who,
      weight: 3,
      can: ({ people }, n) => displaysOf(people[n]!).length === 1,
      does({ people }, n) {
        const { electron } = people[n]!.computer
        const [{ bounds }] = electron.getDisplays() as [DisplaySpec]
        // One above the highest id in use, because displays are told apart by id: if only display
        // 2 is left, the new one gets 3.
        const id = Math.max(...electron.getDisplays().map(display => display.id)) + 1
        // Starts where the present display ends, at x = 1536 or 1920, so that the two neither
        // overlap nor leave a gap.
        electron.addDisplay({ ...projector, id, bounds: { ...projector.bounds, x: bounds.width } })
      },
    }),
    action({
      says: ([n, which], { people }) => `${people[n]!.name}'s ${which} goes off`,
      choice: fc.tuple(who, fc.constantFrom('first display', 'second display')),
      weight: 6,
      can: ({ people }, [n]) => displaysOf(people[n]!).length === 2,
      does(lesson, [n, which]) {
        const person = lesson.people[n]!
        const { electron } = person.computer
        // The show on it ends.
        if (person === lesson.teacher) wishes(lesson).wanted = undefined
        // If the first goes, `removeDisplay` shifts the one that is left to 0, 0, where the other
        // actions expect a single display.
        electron.removeDisplay(electron.getDisplays()[which === 'first display' ? 0 : 1]!.id)
      },
    }),
    action({
      says: ([n, resolution], { people }) => `${people[n]!.name} sets the display to ${resolution}`,
      choice: fc.tuple(who, fc.constantFrom(...(Object.keys(resolutions) as (keyof typeof resolutions)[]))),
      weight: 2,
      // With a second display at x = 1536, widening the first to 1920 would make them overlap by
      // 384.
      can: ({ people }, [n]) => displaysOf(people[n]!).length === 1,
      does({ people }, [n, resolution]) {
        const { electron } = people[n]!.computer
        electron.changeDisplay(electron.getDisplays()[0]!.id, resolutions[resolution])
      },
    }),
    action({
      says: (n, { people }) => `${people[n]!.name} minimises the main window`,
      choice: who,
      weight: 3,
      can: ({ people }, n) => mainWindow(people[n]!)?.isVisible(),
      does({ people }, n) {
        const person = people[n]!
        person.computer.electron.minimize(mainWindow(person)!)
      },
    }),
    action({
      says: (n, { people }) => `${people[n]!.name} opens the main window from the task bar`,
      choice: who,
      weight: 60,
      can: ({ people }, n) => mainWindow(people[n]!)?.isMinimized(),
      does({ people }, n) {
        const person = people[n]!
        // As `can` asks for a minimised window, this restores it and doesn't merely focus it.
        person.computer.electron.openFromTaskBar(mainWindow(person)!)
      },
    }),
    action({
      says: (n, { people }) => `${people[n]!.name} starts the client once more`,
      choice: who,
      weight: 2,
      can: ({ people }, n) => mainWindow(people[n]!),
      does({ people }, n) {
        const person = people[n]!
        // No second program comes up: the running one gets a `second-instance` event with these
        // arguments.
        person.computer.electron.secondStart(['lumora'])
      },
    }),
    action({
      says: ([n, seconds], { people }) => `${people[n]!.name} locks the screen for ${seconds} s`,
      choice: fc.tuple(who, fc.integer({ min: 5, max: 300 })),
      weight: 1,
      can: ({ people }, [n]) => mainWindow(people[n]!),
      does({ people, world }, [n, seconds]) {
        const { electron } = people[n]!.computer
        electron.lock()
        // Returns at once, so other actions can happen behind the locked screen; 5 s become 5000
        // ms on the world's clock.
        world.clock.after(seconds * 1000, () => electron.unlock())
      },
    }),
  ],
  rules: [
    {
      says: 'The window of a lesson fills a display',
      broken: ({ people }) =>
        people
          .filter(isInLesson)
          .map(person => {
            const win = mainWindow(person)
            // A hidden or minimised window, or a computer that is asleep, can't break the rule.
            if (!win?.isVisible()) return undefined
            const { screen } = person.computer.electron.shell
            const { x, y, width, height } = win.getBounds()
            // Any display will do, with or without its task bar, but all four numbers must match:
            // a window across 1536 + 1920 = 3456 fills neither.
            const fills = screen
              .getAllDisplays()
              .flatMap(({ bounds, workArea }) => [bounds, workArea])
              .some(area => area.x === x && area.y === y && area.width === width && area.height === height)
            return !fills && `${person.name}'s lies at ${x}, ${y} with ${width} x ${height}`
          })
          .find(Boolean),
    },
    {
      says: 'The client does not end by itself',
      // An ending is excused if the system killed the program, if it starts itself again or if it
      // was wanted. A plain `quit` with none of these breaks the rule.
      broken: ({ people }) => {
        const ended = people.find(({ computer }) =>
          computer.endings.some(({ how, relaunch, isWanted }) => how !== 'killed' && !relaunch && !isWanted),
        )
        return ended && `${ended.name}'s did: ${ended.computer.endings.at(-1)!.how}`
      },
    },
  ],
}
