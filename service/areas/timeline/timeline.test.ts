/*
 * Checks that a student who joins late gets the same entries that were pushed live, that a later
 * fetch includes newer ones, and that another lesson has a history of its own.
 */
import { expect, it } from 'vitest'
import { inLesson, running, useService } from '../../test-service'
import { addEvent, addToTimeline } from './timeline'

useService()

it("gives a latecomer the lesson's history, with the records that were pushed live", async () => {
  const chen = await inLesson('陈志远', 'addin')
  const early = await inLesson('王梓涵', 'student')
  const lesson = running.service.worldOf(0)!.lessons.get(chen.lessonid)!
  chen.line.send({ op: 'turnondanmu' })
  const { event } = await early.line.next('turnondanmu')
  const slide = addToTimeline(lesson, { type: 'slide', sid: 7, si: 1, pres: 3, step: -1, total: 0 })

  const late = await inLesson('李沐阳', 'student')
  // `event` is what the early student received over the socket, so the stored entry has to agree
  // with the pushed one.
  const history = [{ code: 'LESSON_START', dt: lesson.startedAt }, event, slide]
  // toMatchObject also compares the length of arrays, so an extra or missing entry fails.
  expect(late.welcome).toMatchObject({ timeline: history })

  addEvent(lesson, 'SHOW_FINISH', '动量')
  late.line.send({ op: 'fetchtimeline', msgid: 4 })
  expect(await late.line.next('fetchtimeline')).toMatchObject({
    msgid: 4,
    timeline: [...history, { title: '幻灯片 动量 结束放映', replace: ['动量'] }],
  })
  const elsewhere = await inLesson('李沐阳', 'student', { inviteCode: 'GS8E6' })
  // A history shared between lessons would have more than this one entry.
  expect(elsewhere.welcome).toMatchObject({ timeline: [{ code: 'LESSON_START' }] })
})
