import type { TimelineContent, TimelineEntry } from '@/shared/records/timeline'
import { perLesson } from '../../core/state'
import type { Lesson } from '../lessons/lessons'

/** Titles of the events by the code that clients translate. */
const eventTitles = {
  LESSON_START: '上课啦！',
  LESSON_FINISH: '下课啦！',
  SHOW_PRESENTATION: '新幻灯片：{0}',
  SHOW_FINISH: '幻灯片 {0} 结束放映',
  DANMU_ON: '老师已开启弹幕',
  DANMU_OFF: '老师已关闭弹幕',
  RANDOM_PICK: '随机点名选中：{0}{1}',
  QUIZ_FINISH: '试卷 {0} 已收卷',
  FREE_GROUP_CANCEL: '老师取消了自由分组',
  RANDOM_GROUP_CANCEL: '老师取消了随机分组',
  LIVE_ON: '老师开启了直播',
  LIVE_OFF: '老师结束了直播',
  INTERACTIVE_ON: '老师已开启互动',
  INTERACTIVE_OFF: '老师已关闭互动',
  TencentInteractive_ON: '老师已开启腾讯会议',
  TencentInteractive_OFF: '老师已关闭腾讯会议',
}

type EventCode = keyof typeof eventTitles

function event(code: EventCode, replace: string[] = []) {
  const title = eventTitles[code].replace(/\{(\d)\}/g, (_all, n: string) => replace[Number(n)] ?? '')
  return { type: 'event', code, title, replace } as const
}

/** The lesson's history, oldest first. */
export const timelineOf = perLesson((lesson): TimelineEntry[] => [
  { ...event('LESSON_START'), dt: lesson.startedAt },
])

/**
 * Appends an entry with the current time and returns it, for the live push:
 * `relay({ op: 'slidenav', slide: addToTimeline(lesson, { type: 'slide', … }) })`.
 */
export function addToTimeline<const Content extends TimelineContent>(
  lesson: Lesson,
  content: Content,
): Content & { dt: number } {
  const entry = { ...content, dt: Date.now() }
  timelineOf(lesson).push(entry)
  return entry
}

/** Appends a line of text; `replace` fills the placeholders of its title. */
export const addEvent = (lesson: Lesson, code: EventCode, ...replace: string[]): TimelineEntry<'event'> =>
  addToTimeline(lesson, event(code, replace))
