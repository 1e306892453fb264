/*
 * Checks that computers set to be used by many sign out whoever has left, and that nobody else is
 * signed out. An action gets a check from `look` or `expectAfter`, which note the computer's state
 * at that moment, then lets time pass and runs the check. A complaint goes into the common memory,
 * where the rule at the end finds it. The set of shared computers, filled by the settings action,
 * decides which outcome is expected.
 */
import fc from 'fast-check'
import { signInCode } from '../people/arriving'
import type { Person } from '../people/person'
import { action, memory, type Area } from '../story/area'
import type { Lesson } from '../story/lesson'
import type { Computer } from '../world/computer'
import { halfSignedOut } from './desks'
import { isOver } from './life'

const minute = 60_000
const who = fc.nat({ max: 11 })

const memories = memory(
  () => ({
    /** The computers that are set to be used by many. */
    shared: new Set<Computer>(),
    wrong: undefined as string | undefined,
  }),
  ({ world }) => world,
)

/**
 * Being on the home page isn't enough: while it has a sign-in code, nobody counts as signed in.
 */
const isSignedIn = (person: Person) => person.route === '/index' && !signInCode(person)

/** In minutes, as the system counts. */
const unusedFor = ({ electron }: Computer) => electron.shell.powerMonitor.getSystemIdleTime() / 60

/** What somebody finds after a while, if nothing else has happened to the computer. */
function expectAfter(lesson: Lesson, person: Person, isOut: () => string | false | undefined): () => void {
  const { computer } = person
  const { endings, line, lastSleep } = computer
  // The length is kept because the list itself may grow. If anything noted here differs later,
  // something else may have changed the page, and the check stays silent.
  const [ended, since] = [endings.length, line.since]
  return () => {
    const isUndisturbed =
      endings.length === ended &&
      line.since === since &&
      line.state === 'good' &&
      !halfSignedOut(lesson).has(person) &&
      lastSleep === computer.lastSleep
    const wrong = isUndisturbed && isOut()
    // The first complaint is kept, and later ones don't replace it.
    if (wrong) memories(lesson).wrong ??= `${person.name} ${wrong}`
  }
}

function look(lesson: Lesson, person: Person): () => void {
  const { computer } = person
  // Both are read before the wait, so whoever was teaching at its start is judged as teaching.
  const isShared = memories(lesson).shared.has(computer)
  const isTaught = person.lesson !== undefined
  if (!isTaught && !isSignedIn(person)) return () => {}
  // Whoever stays on the page of an ended lesson has left, but the client doesn't always notice.
  if (isTaught && isOver(lesson, person.lesson!.id)) return () => {}
  return expectAfter(lesson, person, () => {
    const isOut = person.route === '/login'
    if (isTaught) return isOut && 'was signed out in a lesson'
    // Below 15 minutes signing out is wrong, above 17 staying signed in is wrong, and in between
    // both are accepted. After 13 idle minutes the person must still be in, after 25 no longer.
    if (!isShared || unusedFor(computer) < 15) return isOut && 'was signed out'
    // Whoever was just entering a lesson stays in it.
    return unusedFor(computer) > 17 && isSignedIn(person) && 'is still signed in'
  })
}

/** Computers that many teachers use, one after the other: they sign out whoever has left. */
export const sharedComputers: Area = {
  actions: [
    action({
      says: (n, { someone }) => `${someone(n).name}'s computer is set to be used by many`,
      choice: who,
      weight: 30,
      can: (lesson, n) => {
        const person = lesson.someone(n)
        // Offered only until the computer is in the set, since another click on the same input
        // could undo the setting.
        return !memories(lesson).shared.has(person.computer) && !person.modal && person.control('设置')
      },
      async does(lesson, n) {
        const person = lesson.someone(n)
        person.press('设置')
        await lesson.world.pass(3000)
        const settings = person.in('regular-set')
        const entry = settings.find('fieldset', /公共电脑优化/)
        if (!entry) return
        settings.click(entry.querySelector('input')!)
        memories(lesson).shared.add(person.computer)
        await lesson.world.pass(1000)
        settings.closeWindow()
      },
    }),
    action({
      says: (n, { someone }) => `${someone(n).name} goes back to the home page`,
      choice: who,
      weight: 10,
      can: ({ someone }, n) => !someone(n).modal && someone(n).lesson && someone(n).control('关闭'),
      does: ({ someone }, n) => someone(n).leaveLesson(),
    }),
    action({
      says: minutes => `nobody touches a computer for ${minutes} minutes`,
      choice: fc.oneof(fc.integer({ min: 3, max: 13 }), fc.integer({ min: 17, max: 25 })),
      weight: 10,
      async does(lesson, minutes) {
        // All checks are made before time passes, because each one notes the state from which it
        // judges.
        const checks = lesson.people.map(person => look(lesson, person))
        await lesson.world.pass(minutes * minute)
        for (const check of checks) check()
      },
    }),
    action({
      says: ([n, seconds], { someone }) =>
        `${someone(n).name} closes the window and PowerPoint, and is back after ${seconds} s`,
      choice: fc.tuple(who, fc.constantFrom(10, 60, 60, 150)),
      weight: 40,
      can: (lesson, [n]) =>
        isSignedIn(lesson.someone(n)) && !lesson.someone(n).modal && lesson.someone(n).control('关闭'),
      async does(lesson, [n, seconds]) {
        const person = lesson.someone(n)
        const { computer } = person
        const isShared = memories(lesson).shared.has(computer)
        await computer.openPowerPoint()
        await lesson.world.pass(5000)
        // Closed before, the client would have ended.
        if (!isSignedIn(person) || !person.control('关闭')) return
        // Set before the window closes. For 60 s it allows 63 s, one more than the 2 s and 60 s
        // that pass below.
        computer.mayEndUntil = lesson.world.clock.now() + 3000 + seconds * 1000
        person.press('关闭')
        await lesson.world.pass(2000)
        // Made after the window has closed, so that the closing itself doesn't count as a
        // disturbance.
        const check = expectAfter(lesson, person, () => {
          if (!isShared) return person.route === '/login' && 'was signed out'
          // After 10 s either outcome is accepted on a shared computer. After 60 or 150 s the
          // login page is required.
          return seconds > 40 && person.route !== '/login' && 'is still signed in'
        })
        computer.powerPoint?.end()
        computer.powerPoint = undefined
        await lesson.world.pass(seconds * 1000)
        // Has to run before the client is opened again, which could change what the check reads.
        check()
        await computer.openClient()
      },
    }),
  ],
  rules: [
    {
      says: 'Shared computers sign out whoever has left, and nobody else',
      betweenLessons: true,
      // Nothing is examined here: the actions have already judged, each at the end of its wait.
      broken: lesson => memories(lesson).wrong,
    },
  ],
}
