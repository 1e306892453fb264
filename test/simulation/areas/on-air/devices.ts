/*
 * Simulates switching, plugging and unplugging microphones and cameras, and closing the laptop
 * during a broadcast. Switching a device notes when a person last asked to be captured, and for
 * the teacher also the state she chose. The rules set those notes against three things: what the
 * computer really captures, what the buttons say, and how long the computer slept.
 */
import fc from 'fast-check'
import type { Person } from '../../people/person'
import { action, type Area } from '../../story/area'
import type { Lesson } from '../../story/lesson'
import { recordingShownTo } from './recording'
import { memories, runningIn, shownTo, type Source } from './seen'

/**
 * The keys are the names used in the simulation, the values the labels by which the buttons are
 * found on the page.
 */
const sources = { microphone: '麦克风', camera: '摄像头', screen: '桌面录制' } as const
/**
 * Object.keys is typed as returning strings, so the cast restores the names. It holds as long as
 * the keys above match Source.
 */
export const names = Object.keys(sources) as Source[]

const button = (person: Person, source: Source) => person.find('button[aria-pressed]', sources[source])
/**
 * A missing button counts as not pressed, so a captured device without its button on the page
 * breaks the first rule.
 */
const isPressed = (person: Person, source: Source) =>
  button(person, source)?.getAttribute('aria-pressed') === 'true'

/**
 * Undefined if nothing of the kind is plugged in. Plugging, the wording of that action and the
 * first rule all depend on this.
 */
const deviceOf = ({ computer }: Person, kind: 'microphone' | 'camera') =>
  computer.devices.plugged.find(device => device.kind === kind)

/** By the lesson. The companion listens by itself. */
export const isCaptured = ({ computer }: Person, source: Source) =>
  computer.devices.isOn(source, computer.page?.window)

/** Whoever comes to a lesson, or back to it, begins on a new one, with the devices off. */
const lessonPage = (person: Person) => person.find('.teacher-index')

function switchDevice(lesson: Lesson, person: Person, source: Source): void {
  // Read before the click, since it is the opposite of what the button shows now. Read afterwards,
  // it could be reversed.
  const isOn = !isPressed(person, source)
  const at = lesson.world.clock.now()
  // Only switching on is a wish to be seen or heard, so switching off doesn't renew the time.
  if (isOn) memories(lesson).usedAt.set(person, at)
  // The page is noted too, because a wish made on an earlier lesson page says nothing about a new
  // one.
  if (person === lesson.teacher) memories(lesson).switched.set(source, { isOn, at, page: lessonPage(person) })
  person.click(button(person, source)!)
}

/**
 * Has to be called before the switch takes place: a pressed button is announced as being switched
 * off.
 */
const switching = (person: Person, source: Source) =>
  `${person.name} switches the ${source} ${isPressed(person, source) ? 'off' : 'on'}`

/** What is captured. */
export const devices: Area = {
  actions: [
    action({
      says: (source, { teacher }) => switching(teacher, source),
      choice: fc.constantFrom(...names),
      weight: 40,
      can: ({ teacher }, source) => !teacher.modal && button(teacher, source),
      does: (lesson, source) => switchDevice(lesson, lesson.teacher, source),
    }),
    action({
      says: ([n, source], { students }) => switching(students[n]!, source),
      choice: fc.tuple(fc.nat({ max: 1 }), fc.constantFrom('microphone' as const, 'camera' as const)),
      weight: 30,
      can: ({ students }, [n, source]) => button(students[n]!, source),
      does: (lesson, [n, source]) => switchDevice(lesson, lesson.students[n]!, source),
    }),
    action({
      // The ranges leave out 171 to 189 s, so no draw falls close to the limit of three minutes,
      // where a second more or less would decide.
      says: seconds => `the teacher closes the laptop for ${seconds} s`,
      choice: fc.oneof(fc.integer({ min: 20, max: 170 }), fc.integer({ min: 190, max: 900 })),
      weight: 4,
      // Needs something on air or the floating layer of the lecture, as closing the laptop is
      // meant to interrupt one of them.
      can: ({ teacher }) =>
        (shownTo(teacher) && shownTo(teacher) !== 'nothing') || teacher.find('.lecture-float-layer'),
      async does({ teacher: { computer }, world }, seconds) {
        computer.sleep()
        await world.pass(seconds * 1000)
        computer.wake()
      },
    }),
    action({
      says: ([n, kind], { people }) =>
        `${people[n]!.name} ${deviceOf(people[n]!, kind) ? 'unplugs' : 'plugs in'} the ${kind}`,
      choice: fc.tuple(fc.nat({ max: 2 }), fc.constantFrom('microphone' as const, 'camera' as const)),
      weight: 6,
      can: ({ people }, [n]) => !people[n]!.computer.isAsleep,
      does(lesson, [n, kind]) {
        const { people } = lesson
        const { devices } = people[n]!.computer
        const device = deviceOf(people[n]!, kind)
        // The last switch is forgotten because the device's state now follows from the plug, not
        // from what she pressed.
        memories(lesson).switched.delete(kind)
        // A device that is plugged in gets a fixed id for its kind. It is only added if none was
        // found, so the id isn't used twice at once.
        if (device) devices.unplug(device.id)
        else devices.plug({ id: `own ${kind}`, kind })
      },
    }),
  ],
  rules: [
    {
      says: 'Microphone, camera and screen are captured only while the teacher’s buttons say so',
      broken(lesson) {
        const { teacher } = lesson
        const { line } = teacher.computer
        // The dialogs before a start show the camera, and try the microphone.
        if (!shownTo(teacher) || teacher.modal || recordingShownTo(teacher) === 'running') return undefined
        // The first contradiction is reported. A screen needs no plugged device, so it is compared
        // in any case.
        for (const source of names) {
          // Without a microphone its button stays on, as the sound comes back with the next one.
          if (source !== 'screen' && !deviceOf(teacher, source)) continue
          const isOn = isCaptured(teacher, source)
          const says = isPressed(teacher, source)
          if (isOn !== says) return `the ${source} is ${isOn ? 'on' : 'off'}, the button says otherwise`
          const last = memories(lesson).switched.get(source)
          // Her last switch is compared only if it was made on this lesson page and after the line
          // last changed. Switched at 5,000 with the line changed at 8,000, it is skipped, since
          // the press may have been lost.
          if (!last || last.page !== lessonPage(teacher) || last.at <= line.since) continue
          if (button(teacher, source) && last.isOn !== says)
            return `the ${source} is ${isOn ? 'on' : 'off'}, she has switched it otherwise`
        }
        return undefined
      },
    },
    {
      says: 'After more than three minutes asleep, nobody is seen or heard without having pressed for it',
      broken(lesson) {
        const wrong = lesson.people.find(person => {
          const { lastSleep } = person.computer
          // A sleep of 190 s gives 190,000 and is checked, one of 170 s is not. The limit lies one
          // second above three minutes, which leaves room for a small delay.
          if (!lastSleep || lastSleep.until - lastSleep.from < 181_000) return false
          // The dialog before a start shows the camera to the teacher alone.
          if (person.modal && (shownTo(person) ?? runningIn(lesson)) === 'nothing') return false
          const usedAt = memories(lesson).usedAt.get(person) ?? 0
          // A press before waking doesn't count, and somebody who has never pressed gets 0.
          // Anything captured then is a violation.
          return usedAt < lastSleep.until && names.some(source => isCaptured(person, source))
        })
        return wrong && `${wrong.name} is`
      },
    },
  ],
}
