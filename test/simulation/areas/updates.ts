/*
 * Publishes new versions of the client, sound and faulty, and has people accept, refuse, look for
 * and install them between lessons. `decisions` is kept per world rather than per lesson, so what
 * somebody chose still holds when the next lesson begins. The buttons of the dialog record
 * acceptance or refusal there, and acceptance also raises a wish that the version arrives in time.
 * The rules then compare each computer's version, its endings and its open dialog with these
 * decisions.
 */
import fc from 'fast-check'
import type { Person } from '../people/person'
import { wish, wishesComeTrue } from '../people/wishes'
import { action, memory, type Area } from '../story/area'
import type { Lesson } from '../story/lesson'
import type { Computer } from '../world/computer'

const who = fc.nat({ max: 11 })
const someoneIn = ({ someone }: Lesson, n: number) => someone(n)

/** What people have decided about new versions. */
const decisions = memory(
  () => ({
    /** The versions that could be had without a fault. */
    sound: new Set<string | undefined>(),
    publishedAt: 0,
    /** Those who have pressed for one in place of what they had, until they call it off. */
    accepted: new Map<Computer, { until: number; instead: string | undefined }>(),
    /** Those who don't want to hear of it, as long as this page is open. */
    declined: new Map<Computer, unknown>(),
    /** What each computer had when somebody last looked. */
    installed: new Map<Computer, string | undefined>(),
  }),
  ({ world }) => world,
)

const dialog = (person: Person) => person.find('.app-updater')
/**
 * A wish for a version lasts while the person is on one of these two pages.
 */
const isFree = (person: Person) => person.route === '/index' || person.route === '/login'
const offerOf = ({ world }: Lesson) => world.school.service.updates

/**
 * The acceptance gets an end instead of being deleted, because an installation that was just about
 * to happen is still allowed for a moment. The refusal is tied to the page that is open now, so it
 * lapses when another page takes its place.
 */
function decline(lesson: Lesson, { computer }: Person): void {
  const { accepted, declined } = decisions(lesson)
  const wanted = accepted.get(computer)
  if (wanted) wanted.until = lesson.world.clock.now()
  declined.set(computer, computer.page)
}

function accept(lesson: Lesson, person: Person): void {
  // Infinity means that it hasn't been called off. `instead` keeps the present version, by which a
  // restart without an installation can be recognised later.
  decisions(lesson).accepted.set(person.computer, { until: Infinity, instead: person.computer.version })
  decisions(lesson).declined.delete(person.computer)
  expectVersion(lesson, person)
}

/** Whoever has accepted a version gets it as soon as there is time, unless something comes between. */
function expectVersion(lesson: Lesson, person: Person): void {
  const { computer } = person
  const { accepted, publishedAt } = decisions(lesson)
  const wanted = accepted.get(computer)
  // A client looks for it when it starts, and knows that package.
  if (publishedAt > computer.startedAt) return
  // A client started at 50 s isn't expected to have what was published at 60 s. After a restart at
  // 70 s it is.
  const feed = offerOf(lesson)
  const { offer, version } = feed
  // A faulty offer may be accepted, but nobody can expect it to arrive.
  if (!wanted || wanted.until < Infinity || offer.fault) return
  // Compared by identity: accepting again makes a new entry and publishing sets a new offer, and
  // either ends the older wish.
  const isOutdated = () =>
    accepted.get(computer) !== wanted || wanted.until < Infinity || feed.offer !== offer
  // Also true when the version can no longer be expected, so that a wish is dropped and not
  // counted as unfulfilled.
  const isThere = () =>
    computer.version === version || isOutdated() || !isFree(person) || computer.disk.isFull
  // For a download of 20,000 ms the last argument is 20 + 20 = 40, which leaves 20 s beyond the
  // download itself.
  wish(lesson, person, `the version ${version}`, isThere, offer.takes / 1000 + 20)
}

/** A button of the dialog. */
const press = (
  button: string,
  weight: number,
  does: (lesson: Lesson, person: Person) => unknown = () => {},
) =>
  action({
    says: (n, lesson) => `${someoneIn(lesson, n).name} presses “${button}” as there is a new version`,
    choice: who,
    weight,
    // The button must be in the dialog, as names like 关闭 occur elsewhere too.
    can: (lesson, n) => {
      const place = dialog(lesson.someone(n))
      return place && lesson.someone(n).control(button, place)
    },
    does(lesson, n) {
      const person = lesson.someone(n)
      person.press(button, dialog(person))
      return does(lesson, person)
    },
  })

/** New versions of the client: offered, downloaded and installed while people teach, leave and come back. */
export const updates: Area = {
  actions: [
    action({
      // No fault stands three times among the six choices, so about half of the offers are sound.
      says: ({ version, fault, takes }) =>
        `a ${version} version is published${fault ? ` (${fault})` : ''}, which takes ${takes / 1000} s to download`,
      choice: fc.record({
        version: fc.constantFrom('minor' as const, 'major' as const),
        fault: fc.constantFrom(
          undefined,
          undefined,
          undefined,
          'signature' as const,
          'cut' as const,
          'old' as const,
        ),
        takes: fc.constantFrom(2000, 20_000, 120_000),
      }),
      weight: 6,
      does(lesson, offer) {
        const feed = offerOf(lesson)
        feed.offer = offer
        decisions(lesson).publishedAt = lesson.world.clock.now()
        // Read after the offer is in the feed. Earlier sound versions stay in the set, since
        // somebody may still have one of them.
        if (!offer.fault) decisions(lesson).sound.add(feed.version)
      },
    }),
    action({
      says: (n, { someone }) => `${someone(n).name} goes back to the home page`,
      choice: who,
      weight: 25,
      can: ({ someone }, n) => !someone(n).modal && someone(n).lesson && someone(n).control('关闭'),
      async does(lesson, n) {
        const person = lesson.someone(n)
        // Entering a lesson ends a wish, so whoever had accepted gets a new one on coming back.
        await person.leaveLesson()
        // It may have failed, or not be complete yet.
        if (isFree(person) && !person.control('重试')) expectVersion(lesson, person)
      },
    }),
    action({
      says: (n, { someone }) => `${someone(n).name} closes the client and starts it again`,
      choice: who,
      weight: 60,
      can: ({ someone }, n) =>
        !someone(n).modal && isFree(someone(n)) && someone(n).computer.mainWindow?.isVisible(),
      async does(lesson, n) {
        const { someone, world } = lesson
        const { computer } = someone(n)
        // Copied before the client closes, so that a real restart can be told from a client that
        // went on running.
        const { startedAt } = computer
        await computer.closeClient()
        await computer.openClient()
        await world.pass(3000)
        // A download that was cut off is offered again. With PowerPoint open the client stays in the background, and goes on.
        const { accepted } = decisions(lesson)
        const isCutOff =
          computer.startedAt > startedAt && computer.version === accepted.get(computer)?.instead
        // The version is still the old one after a restart, so the acceptance is void and has to
        // be given again.
        if (isCutOff) accepted.delete(computer)
      },
    }),
    action({
      says: (n, { someone }) => `${someone(n).name} looks for a new version`,
      choice: who,
      weight: 20,
      can: ({ someone }, n) =>
        !someone(n).modal && !someone(n).in('aboutus').sees && someone(n).control('关于Lumora'),
      async does(lesson, n) {
        const person = lesson.someone(n)
        // Whoever asks for a new version may be shown the dialog again. The acceptance itself is
        // recorded at the dialog's buttons, not here.
        decisions(lesson).declined.delete(person.computer)
        person.press('关于Lumora')
        await lesson.world.pass(3000)
        const about = person.in('aboutus')
        if (about.control('立即升级')) about.press('立即升级')
      },
    }),
    action({
      says: (n, { someone }) => `${someone(n).name} closes the window about Lumora`,
      choice: who,
      weight: 30,
      can: ({ someone }, n) => someone(n).in('aboutus').sees,
      does: ({ someone }, n) => someone(n).in('aboutus').closeWindow(),
    }),
    press('立即更新', 100, accept),
    press('重试', 60, accept),
    press('暂不更新', 40, decline),
    press('关闭', 10, decline),
    press('取消', 20, decline),
    press('跳过此版本', 20, decline),
    press('立即安装', 100),
    action({
      says: ([n, seconds], { someone }) => `${someone(n).name}'s disk is full for ${seconds} s`,
      choice: fc.tuple(who, fc.integer({ min: 5, max: 200 })),
      weight: 3,
      // A disk that is full already is left out, as the earlier timer would free it before the new
      // time is over.
      can: (lesson, [n]) => dialog(lesson.someone(n)) && !lesson.someone(n).computer.disk.isFull,
      does({ someone, world }, [n, seconds]) {
        const { disk } = someone(n).computer
        disk.isFull = true
        world.clock.after(seconds * 1000, () => (disk.isFull = false))
      },
    }),
  ],
  rules: [
    wishesComeTrue,
    {
      says: 'No lesson is interrupted by a new version',
      betweenLessons: true,
      broken({ people }) {
        // The word boundary lets #/student/1 match but not #/students. An ending without an
        // address counts as outside a lesson.
        const isInLesson = (address = '') => /#\/(teacher|student)\b/.test(address)
        const wrong = people.find(({ computer }) =>
          computer.endings.some(({ relaunch, address }) => relaunch && isInLesson(address)),
        )
        return wrong && `${wrong.name}'s client has restarted itself`
      },
    },
    {
      says: 'Only a whole, signed and newer version is installed',
      betweenLessons: true,
      broken(lesson) {
        const { sound } = decisions(lesson)
        // 6.2.2 is what the rules take everybody to have at first, so it needs no offer.
        const wrong = lesson.people.find(
          ({ computer: { version } }) => version !== '6.2.2' && !sound.has(version),
        )
        return wrong && `${wrong.name} has ${wrong.computer.version}`
      },
    },
    {
      says: 'Nothing is installed that nobody wants',
      betweenLessons: true,
      // Keeps its own state: each check compares with the version seen at the last one. If an
      // acceptance was called off at 10,000, an ending whose `at` is below 13,000 still justifies
      // the change, unless it was killed. One that still stands has no such limit.
      broken(lesson) {
        const { accepted, installed } = decisions(lesson)
        for (const { name, computer } of lesson.people) {
          const { version, endings } = computer
          const before = installed.get(computer) ?? '6.2.2'
          // Stored before the comparison, so that a change is judged once.
          installed.set(computer, version)
          if (version === before) continue
          const { until = 0 } = accepted.get(computer) ?? {}
          // One acceptance covers one change. The next version needs another.
          accepted.delete(computer)
          // Called off at the last moment, it may still come.
          if (!endings.some(({ at, how }) => how !== 'killed' && at < until + 3000))
            return `${name} has got ${version}`
        }
        return undefined
      },
    },
    {
      says: 'Whoever doesn’t want a new version is left in peace',
      betweenLessons: true,
      broken(lesson) {
        const { declined } = decisions(lesson)
        // Someone who never refused has no page noted here, and one noted before a restart no
        // longer equals the open one, so neither is reported.
        const asked = lesson.people.find(
          person => dialog(person) && declined.get(person.computer) === person.computer.page,
        )
        return asked && `${asked.name} is asked again`
      },
    },
    {
      says: 'Nobody is told of a new version in a lesson',
      broken({ people }) {
        const told = people.find(person => person.lesson && dialog(person))
        return told && `${told.name} is`
      },
    },
  ],
}
