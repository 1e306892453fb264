// @vitest-environment jsdom
import { request } from '@/renderer/common/request'
import type { OnLessonClassroom } from '@/shared/records/lesson'
import { afterEach, expect, it, vi } from 'vitest'
import { fetchAllOnLessonClassrooms, formatLessonDate, type LessonKind } from './lesson-lists'

afterEach(() => vi.restoreAllMocks())

const current = { code: 0, data: { onLessonClassrooms: [{ lessonId: 'a', role: 1 }] } }
const older = {
  success: true,
  data: {
    on_lessons: [
      {
        lesson_id: 'b',
        ppt_version: 4.3,
        classroom_has_permission: false,
        classroom: { id: 1, name: '1班', course: { id: 2, name: '物理' } },
      },
    ],
  },
}
const failed = new Error('Network Error')

const replies: [string, unknown, unknown, string[]][] = [
  ['both kinds, current ones first', current, older, ['a 5 1', 'b 4.3 5']],
  ['one kind when the other fails', failed, older, ['b 4.3 5']],
  ['one kind when the other is refused', current, { success: false }, ['a 5 1']],
  ['nothing when the sign-in has ended', undefined, undefined, []],
]
it.each(replies)('lists running lessons: %s', async (_name, first, second, expected) => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  vi.spyOn(request, 'get').mockImplementation(async url => {
    const reply = url.includes('/v3/') ? first : second
    if (reply instanceof Error) throw reply
    return reply as never
  })
  const lists: Partial<Record<LessonKind, OnLessonClassroom[]>> = {}
  await fetchAllOnLessonClassrooms((kind, lessons) => (lists[kind] = lessons!))
  const lessons = [...(lists.current ?? []), ...(lists.older ?? [])]
  expect(lessons.map(({ lessonId, version, role }) => `${lessonId} ${version} ${role}`)).toEqual(expected)
})

it.each([
  [new Date(2021, 8, 5), 'en', 'Sun, Sept 05, 2021'],
  [new Date(2021, 8, 5), 'zh_CN', '2021年09月05日 星期日'],
  ['no date', 'en', ''],
])('writes %s in %s as "%s"', (time, lang, expected) => {
  expect(formatLessonDate(time, lang)).toBe(expected)
})
