import fc from 'fast-check'
import type { Person } from '../../people/person'
import { action, type Area } from '../../story/area'
import type { Lesson } from '../../story/lesson'
import { isCaptured, names } from './devices'
import { recordingShownTo } from './recording'
import { mayStart, memories, shownTo, tencentMeetingOf } from './seen'

/** The companion's figure, which also stands for the entry in the bar's menu while it is hidden. */
const showsCompanion = ({ computer }: Person) =>
  Boolean(computer.page?.window.document.querySelector('.lecture-float-layer'))

const isListening = ({ computer }: Person) =>
  computer.openPages.some(
    ({ url, window }) => url.includes('/lecture-assistant/') && computer.devices.isOn('microphone', window),
  )

const starts = {
  'a meeting': ['课堂互动', '开启直播', '互动直播', '开启'],
  'a live': ['课堂互动', '开启直播', '语音直播', '开启直播'],
  'the companion': ['课堂互动', 'AIVesko'],
  nothing: [],
}

async function start(lesson: Lesson, thing: keyof typeof starts): Promise<void> {
  const { teacher, world } = lesson
  memories(lesson).usedAt.set(teacher, world.clock.now())
  for (const name of starts[thing]) {
    if (!teacher.control(name)) return
    teacher.press(name)
    // The last press is followed at once by what comes next.
    if (name !== starts[thing].at(-1)) await world.pass(2000)
  }
}

/** A teacher can tell what is sent, and nobody is filmed or recorded by a computer that looks idle. */
export const unseen: Area = {
  actions: [
    action({
      says: 'the teacher turns the companion on',
      weight: 12,
      can: ({ teacher }) => !teacher.modal && teacher.control('课堂互动') && !showsCompanion(teacher),
      does: lesson => start(lesson, 'the companion'),
    }),
    action({
      says: 'the teacher opens PowerPoint',
      weight: 6,
      can: ({ teacher: { computer } }) => !computer.isAsleep && computer.isRunning && !computer.powerPoint,
      does: ({ teacher }) => teacher.computer.openPowerPoint(),
    }),
    action({
      says: ([thing, delay, seconds]) =>
        `the teacher starts ${thing}, closes the window after ${delay} ms, and opens it again after ${seconds} s`,
      choice: fc.tuple(
        fc.constantFrom(...(Object.keys(starts) as (keyof typeof starts)[])),
        fc.integer({ min: 0, max: 4000 }),
        fc.integer({ min: 10, max: 120 }),
      ),
      weight: 4,
      can: (lesson, [thing]) => {
        const { teacher } = lesson
        if (teacher.modal || !teacher.control('课堂互动') || !teacher.computer.powerPoint) return false
        return thing === 'nothing' || thing === 'the companion' || mayStart(lesson)
      },
      async does(lesson, [thing, delay, seconds]) {
        const { teacher, world } = lesson
        await start(lesson, thing)
        Object.assign(memories(lesson), thing === 'a meeting' && { wanted: 'meeting', startedBy: teacher })
        await world.pass(delay)
        await teacher.computer.closeClient()
        // Whoever comes back begins with the devices off.
        memories(lesson).switched.clear()
        await world.pass(seconds * 1000)
        await teacher.computer.openClient()
        // A recording begins anew.
        await world.pass(15_000)
      },
    }),
    action({
      says: 'the teacher looks at Tencent Meeting’s page',
      weight: 6,
      can: mayStart,
      does: ({ teacher }) => teacher.pressInTurn('课堂互动', '腾讯会议'),
    }),
  ],
  rules: [
    {
      says: 'Nothing is sent that no button shows as on, and nothing shows as on that is not sent',
      within: 20_000,
      broken(lesson) {
        const { teacher } = lesson
        const { computer } = teacher
        if (computer.isAsleep || !computer.page) return undefined
        const listens = isListening(teacher)
        const source = names.find(one => isCaptured(teacher, one))
        if (computer.isHidden) {
          if (listens) return 'the companion listens, and the window is closed'
          return source && `the ${source} is on, and the window is closed`
        }
        if (listens && !showsCompanion(teacher)) return 'the companion listens, and nothing shows it'
        const hasMicrophone = computer.devices.plugged.some(({ kind }) => kind === 'microphone')
        if (!listens && showsCompanion(teacher) && hasMicrophone) return 'the companion does not listen'
        const isIdle = shownTo(teacher) === 'nothing' && recordingShownTo(teacher) === 'none'
        // A dialog shows the camera before a start. A recording shows once something of it has arrived, and on a bad line
        // the client doesn't hear of that, nor of the end of its meeting.
        const { state, since } = computer.line
        const hasGoodLine = state === 'good' && lesson.world.clock.now() - since > 90_000
        if (!isIdle || teacher.modal || tencentMeetingOf(lesson) || !hasGoodLine) return undefined
        return source && `the ${source} is on, and nothing shows it`
      },
    },
  ],
}
