/*
 * Simulates how a teacher handles groups during a lesson: drawing them, letting students form
 * them, finishing or cancelling them, and sending them a question. Each action pairs a guard with
 * the step it permits, so a step is taken only while the lesson or her screen allows it. Grouping
 * commands go from her phone to the school's control paths with the lesson's id. The question
 * takes another route: one action brings the slide show to the short-answer slide, and a later one
 * works through the sending dialog on her computer.
 */
import fc from 'fast-check'
import { slideNumbers } from '../../../../stand-ins/addin/deck/deck'
import { action, type Action } from '../../story/area'
import type { Lesson } from '../../story/lesson'
import { turnShowTo } from '../shown/power-point'

/** What teachers do on their phones. */
const onPhone = ({ world, record }: Lesson, path: string, body = {}) =>
  world.school.control(path, { lessonId: record.id, ...body })

/**
 * Searches from the end and skips deleted groupings, so once the newest is deleted the one before
 * it counts. Undefined means that none is left, and the guards of the actions that finish or
 * cancel groups then fail.
 */
export const newestGrouping = ({ world, record }: Lesson) =>
  world.school.code.groups.groupingsOf(record).findLast(({ deleted }) => !deleted)

/** Groups are drawn, and get a question together. */
export const teacher: Action[] = [
  action({
    says: size => `the teacher has groups of ${size} drawn`,
    choice: fc.integer({ min: 1, max: 3 }),
    weight: 8,
    can: ({ record }) => !record.endedAt,
    does: (lesson, size) => onPhone(lesson, 'group', { cat: 'random', size }),
  }),
  action({
    says: size => `the teacher has the students form groups of ${size}`,
    choice: fc.integer({ min: 1, max: 2 }),
    weight: 8,
    can: ({ record }) => !record.endedAt,
    does: (lesson, size) => onPhone(lesson, 'group', { cat: 'free', size }),
  }),
  action({
    says: 'the teacher puts everybody who is left into a group',
    weight: 15,
    // Finishing needs a grouping that is still active, while cancelling below takes one in either
    // state.
    can: lesson => !lesson.record.endedAt && newestGrouping(lesson)?.group.active,
    does: lesson => onPhone(lesson, 'group/finish'),
  }),
  action({
    says: 'the teacher cancels the last groups',
    weight: 4,
    can: lesson => !lesson.record.endedAt && newestGrouping(lesson),
    does: lesson => onPhone(lesson, 'group/cancel'),
  }),
  action({
    says: 'the teacher goes to the question for groups in PowerPoint',
    weight: 25,
    can: ({ teacher, record }) =>
      !record.digitalPen && teacher.route === '/teacher' && !teacher.computer.isAsleep,
    does: lesson => turnShowTo(lesson, slideNumbers.shortAnswer),
  }),
  action({
    says: ([group, limit]) => `the teacher sends the question to ${group} (${limit})`,
    choice: fc.tuple(
      fc.constantFrom(
        '课堂讨论',
        '实验小组',
        '期末项目',
        '随机分组 1',
        '随机分组 2',
        '随机分组 2',
        '自由分组',
      ),
      fc.constantFrom('不限时', '5 分钟'),
    ),
    weight: 400,
    can: ({ teacher, record }) => !record.digitalPen && teacher.control('发送题目'),
    async does({ teacher, world }, [group, limit]) {
      teacher.press('发送题目')
      await world.pass(1000)
      // Without this button no group is chosen, but the limit and the send button are still
      // pressed at the end.
      if (teacher.control('小组作答')) {
        teacher.press('小组作答')
        await world.pass(300)
        // Matches a label such as 共3组 whatever the number. The label is looked up first because
        // the list may not offer it.
        if (teacher.control(/共\d+组/)) teacher.press(/共\d+组/)
        await world.pass(300)
        // One that is still forming can't be chosen.
        const option = teacher.find('[role=option]', new RegExp(group))
        // A name that isn't on offer is passed over, and the question is sent with whatever the
        // dialog has selected.
        if (option) teacher.click(option)
        await world.pass(300)
      }
      await teacher.pressInTurn(limit, '发送')
    },
  }),
]
