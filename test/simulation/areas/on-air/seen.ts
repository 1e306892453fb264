import type { Person } from '../../people/person'
import { memory } from '../../story/area'
import type { Lesson } from '../../story/lesson'

export type Source = 'microphone' | 'camera' | 'screen'

/** What people remember of it. */
export const memories = memory(() => ({
  wanted: undefined as 'live' | 'meeting' | undefined,
  startedBy: undefined as Person | undefined,
  /** When a live or meeting was started, and on which page, until it shows there. */
  starting: undefined as { at: number; page: Person['computer']['page'] } | undefined,
  /** What the teacher has switched since it began, when, and on which page. */
  switched: new Map<Source, { isOn: boolean; at: number; page?: Element }>(),
  /** When somebody has last switched on a device, or started something that does. */
  usedAt: new Map<Person, number>(),
  /** What the teacher has waited for in vain, though nothing was in the way. */
  disappointment: undefined as string | undefined,
}))

/** What runs, as the bar of the teacher's page says. Undefined while it shows no bar. */
export function shownTo(teacher: Person) {
  const bar = teacher.isTeaching && teacher.find('.actions-bar')
  if (!bar) return undefined
  const text = teacher.textOf(bar)
  return /(语音|视频)直播中/.test(text)
    ? 'live'
    : /互动直播中|正在共享屏幕/.test(text)
      ? 'meeting'
      : 'nothing'
}

/**
 * The page has gone, or the computer has slept, while the service was told of a start. If the service has heard that, the
 * teacher finds a live that looks like an outside tool's, with the button that ends it.
 */
export function isStartCutOff(lesson: Lesson): boolean {
  const { startedBy, starting } = memories(lesson)
  if (!startedBy || !starting) return false
  const { page, lastSleep } = startedBy.computer
  return page !== starting.page || (lastSleep?.from ?? 0) > starting.at
}

/** A lesson has one kind of broadcast at a time. */
export const mayStart = (lesson: Lesson) =>
  !lesson.teacher.modal &&
  lesson.teacher.control('课堂互动') &&
  shownTo(lesson.teacher) === 'nothing' &&
  !tencentMeetingOf(lesson)

export const tencentMeetingOf = ({ world, record }: Lesson) =>
  world.school.code.tencentMeetings.meetingOf(record).running

export function seenBy({ sees }: Person) {
  if (!sees.includes('授课教师')) return undefined
  return /老师正在(语音|视频)直播/.test(sees)
    ? 'live'
    : /点击加入|退出互动/.test(sees)
      ? 'meeting'
      : 'nothing'
}

export function runningIn({ world, record }: Lesson) {
  const { lives, meetings } = world.school.code
  return lives.runningLive(record) ? 'live' : meetings.isInteractive(record) ? 'meeting' : 'nothing'
}

export async function press({ teacher, world }: Lesson, name: string, pause = 1500): Promise<boolean> {
  if (!teacher.control(name)) return false
  teacher.press(name)
  await world.pass(pause)
  return true
}

/** The teacher looks whether it comes true. On a good line it has to. */
export async function waitFor(
  lesson: Lesson,
  wish: string,
  state: ReturnType<typeof shownTo>,
): Promise<boolean> {
  const { teacher, world } = lesson
  const { line } = teacher.computer
  const begin = world.clock.now()
  for (let seconds = 0; seconds < 15 && shownTo(teacher) !== state; seconds++) await world.pass(1000)
  const shown = shownTo(teacher)
  if (shown === state) return true
  // A document that is ready covers the bar.
  if (shown && line.state === 'good' && line.since < begin - 60_000) memories(lesson).disappointment = wish
  return false
}
