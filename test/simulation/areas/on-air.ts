import fc from 'fast-check'
import type { Person } from '../people/person'
import { action, memory, type Area } from '../story/area'
import type { Lesson } from '../story/lesson'

const kinds = ['语音直播', '视频直播', '互动直播'] as const
const sources = { microphone: '麦克风', camera: '摄像头', screen: '桌面录制' } as const
type Source = keyof typeof sources
const names = Object.keys(sources) as Source[]

/** What people remember of it. */
const memories = memory(() => ({
  wanted: undefined as 'live' | 'meeting' | undefined,
  /** What the teacher has switched since it began, and when. */
  switched: new Map<Source, { isOn: boolean; at: number }>(),
  presenter: undefined as Person | undefined,
  /** When somebody has last switched on a device, or started something that does. */
  usedAt: new Map<Person, number>(),
  /** What the teacher has waited for in vain, though nothing was in the way. */
  disappointment: undefined as string | undefined,
}))

const button = (person: Person, source: Source) => person.find('button[aria-pressed]', sources[source])
const isPressed = (person: Person, source: Source) =>
  button(person, source)?.getAttribute('aria-pressed') === 'true'

const deviceOf = ({ computer }: Person, kind: 'microphone' | 'camera') =>
  computer.devices.plugged.find(device => device.kind === kind)

/** By the lesson. The companion listens by itself. */
const isCaptured = ({ computer }: Person, source: Source) =>
  computer.devices.isOn(source, computer.page?.window)

/** What runs, as the bar of the teacher's page says. Undefined while it shows no bar. */
function shownTo(teacher: Person) {
  const bar = teacher.isTeaching && teacher.find('.actions-bar')
  if (!bar) return undefined
  const text = teacher.textOf(bar)
  return /(语音|视频)直播中/.test(text)
    ? 'live'
    : /互动直播中|正在共享屏幕/.test(text)
      ? 'meeting'
      : 'nothing'
}

function seenBy({ sees }: Person) {
  if (!sees.includes('授课教师')) return undefined
  return /老师正在(语音|视频)直播/.test(sees)
    ? 'live'
    : /点击加入|退出互动/.test(sees)
      ? 'meeting'
      : 'nothing'
}

function runningIn({ world, record }: Lesson) {
  const { lives, meetings } = world.school.code
  return lives.runningLive(record) ? 'live' : meetings.isInteractive(record) ? 'meeting' : 'nothing'
}

async function press({ teacher, world }: Lesson, name: string, pause = 1500): Promise<boolean> {
  if (!teacher.control(name)) return false
  teacher.press(name)
  await world.pass(pause)
  return true
}

/** The teacher looks whether it comes true. On a good line it has to. */
async function waitFor(lesson: Lesson, wish: string, state: ReturnType<typeof shownTo>): Promise<boolean> {
  const { teacher, world } = lesson
  const { line } = teacher.computer
  const begin = world.clock.now()
  for (let seconds = 0; seconds < 15 && shownTo(teacher) !== state; seconds++) await world.pass(1000)
  if (shownTo(teacher) === state) return true
  if (line.state === 'good' && line.since < begin - 60_000) memories(lesson).disappointment = wish
  return false
}

/** Whoever takes the lesson over begins anew. */
function switchedNow(lesson: Lesson) {
  const memory = memories(lesson)
  const { teacher: presenter } = lesson
  if (memory.presenter !== presenter) Object.assign(memory, { presenter, switched: new Map() })
  return memory.switched
}

function switchDevice(lesson: Lesson, person: Person, source: Source): void {
  const isOn = !isPressed(person, source)
  const at = lesson.world.clock.now()
  if (isOn) memories(lesson).usedAt.set(person, at)
  if (person === lesson.teacher) switchedNow(lesson).set(source, { isOn, at })
  person.click(button(person, source)!)
}

const switching = (person: Person, source: Source) =>
  `${person.name} switches the ${source} ${isPressed(person, source) ? 'off' : 'on'}`

/** Lives and meetings, with what is captured for them. */
export const onAir: Area = {
  actions: [
    action({
      says: ([kind, , patience]) =>
        `the teacher starts “${kind}”${patience === undefined ? '' : `, and closes it after ${patience} ms`}`,
      choice: fc.tuple(
        fc.constantFrom(...kinds),
        fc.integer({ min: 1000, max: 6000 }),
        fc.option(fc.integer({ min: 0, max: 9000 }), { nil: undefined, freq: 4 }),
      ),
      weight: 40,
      can: ({ teacher }) => teacher.control('课堂互动') && shownTo(teacher) === 'nothing',
      async does(lesson, [kind, pause, patience]) {
        const { teacher, world } = lesson
        for (const name of ['课堂互动', '开启直播']) if (!(await press(lesson, name))) return
        const memory = memories(lesson)
        // The dialog shows the camera.
        memory.usedAt.set(teacher, world.clock.now())
        if (!(await press(lesson, kind, pause))) return
        const isMeeting = kind === '互动直播'
        if (!(await press(lesson, isMeeting ? '开启' : '开启直播', 0))) return
        const wanted = isMeeting ? 'meeting' : 'live'
        Object.assign(memory, { wanted, switched: new Map() })
        if (patience !== undefined) {
          await world.pass(patience)
          if (teacher.modal && (await press(lesson, '关闭'))) return void (memory.wanted = undefined)
        }
        await waitFor(lesson, `start “${kind}”`, wanted)
      },
    }),
    action({
      says: 'the teacher ends what is on air',
      weight: 15,
      can: ({ teacher }) => teacher.control('结束直播'),
      async does(lesson) {
        if (!(await press(lesson, '结束直播')) || !(await press(lesson, '确认', 0))) return
        if (await waitFor(lesson, 'end what is on air', 'nothing')) memories(lesson).wanted = undefined
      },
    }),
    action({
      says: (source, { teacher }) => switching(teacher, source),
      choice: fc.constantFrom(...names),
      weight: 40,
      can: ({ teacher }, source) => !teacher.modal && button(teacher, source),
      does: (lesson, source) => switchDevice(lesson, lesson.teacher, source),
    }),
    action({
      says: (n, { students }) => `${students[n]!.name} joins the meeting`,
      choice: fc.nat({ max: 1 }),
      weight: 60,
      can: ({ students }, n) => students[n]!.control('点击加入'),
      does: ({ students }, n) => students[n]!.press('点击加入'),
    }),
    action({
      says: (n, { students }) => `${students[n]!.name} leaves the meeting`,
      choice: fc.nat({ max: 1 }),
      weight: 3,
      can: ({ students }, n) => students[n]!.control('退出互动'),
      does: ({ students }, n) => students[n]!.press('退出互动'),
    }),
    action({
      says: ([n, source], { students }) => switching(students[n]!, source),
      choice: fc.tuple(fc.nat({ max: 1 }), fc.constantFrom('microphone' as const, 'camera' as const)),
      weight: 30,
      can: ({ students }, [n, source]) => button(students[n]!, source),
      does: (lesson, [n, source]) => switchDevice(lesson, lesson.students[n]!, source),
    }),
    action({
      says: seconds => `the teacher closes the laptop for ${seconds} s`,
      choice: fc.oneof(fc.integer({ min: 20, max: 170 }), fc.integer({ min: 190, max: 900 })),
      weight: 4,
      can: ({ teacher }) => shownTo(teacher) && shownTo(teacher) !== 'nothing',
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
        memories(lesson).switched.delete(kind)
        if (device) devices.unplug(device.id)
        else devices.plug({ id: `own ${kind}`, kind })
      },
    }),
  ],
  rules: [
    {
      says: 'What the teacher starts or ends does start or end',
      broken: lesson => memories(lesson).disappointment,
    },
    {
      says: 'Teacher, service and class agree on what is on air',
      broken(lesson) {
        const { teacher, students, world, record } = lesson
        const running = runningIn(lesson)
        const shown = shownTo(teacher)
        if (shown && shown !== running) return `the teacher sees ${shown}, the service has ${running}`
        // Without her page a live has ended, and nobody could tell the service.
        const live = world.school.code.lives.runningLive(record)
        if (shown && live && !live.stream.push) return 'nothing reaches the service'
        const wrong = students.find(student => (seenBy(student) ?? running) !== running)
        return wrong && `${running} is on air, ${wrong.name} sees: ${wrong.sees}`
      },
    },
    {
      says: 'Nothing is on air that the teacher does not want',
      broken(lesson) {
        const { wanted = 'nothing' } = memories(lesson)
        const shown = shownTo(lesson.teacher) ?? 'nothing'
        return shown !== 'nothing' && shown !== wanted && `${shown} is on air, she wants ${wanted}`
      },
    },
    {
      says: 'Microphone, camera and screen are captured only while the teacher’s buttons say so',
      broken(lesson) {
        const { teacher } = lesson
        const { line } = teacher.computer
        // The dialogs before a start show the camera, and try the microphone.
        if (!shownTo(teacher) || teacher.modal) return undefined
        for (const source of names) {
          // Without a microphone its button stays on, as the sound comes back with the next one.
          if (source !== 'screen' && !deviceOf(teacher, source)) continue
          const isOn = isCaptured(teacher, source)
          const says = isPressed(teacher, source)
          if (isOn !== says) return `the ${source} is ${isOn ? 'on' : 'off'}, the button says otherwise`
          const last = switchedNow(lesson).get(source)
          if (last && last.at > line.since && button(teacher, source) && last.isOn !== says)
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
          if (!lastSleep || lastSleep.until - lastSleep.from < 181_000) return false
          const usedAt = memories(lesson).usedAt.get(person) ?? 0
          return usedAt < lastSleep.until && names.some(source => isCaptured(person, source))
        })
        return wrong && `${wrong.name} is`
      },
    },
  ],
}
