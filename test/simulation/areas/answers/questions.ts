/*
 * Gives the teacher's part in the story: turning to a question, sending it, extending or
 * collecting it, and opening and closing its answers. The controls on the teacher's page decide
 * what is possible at any moment. Collecting also corrects the `given` entries, which the
 * students' actions fill.
 */
import fc from 'fast-check'
import { turnShowTo } from '../shown/power-point'
import { slideNumbers } from '../../../../stand-ins/addin/deck/deck'
import { action } from '../../story/area'
import { given, margin } from './memory'

const { singleChoice, multipleChoice, vote, anonymousVote, fillBlank, shortAnswer } = slideNumbers
/**
 * Listed twice, no limit is drawn about two times in five.
 */
const limits = fc.constantFrom('不限时', '不限时', '30 秒', '2 分钟', '5 分钟')

/** The teacher asks, and looks at the answers. */
export const questions = [
  action({
    says: slide => `the teacher goes to the question on slide ${slide} in PowerPoint`,
    choice: fc.constantFrom(
      singleChoice,
      multipleChoice,
      vote,
      anonymousVote,
      fillBlank,
      shortAnswer,
      shortAnswer,
    ),
    weight: 15,
    can: ({ teacher }) => teacher.route === '/teacher' && !teacher.computer.isAsleep,
    does: turnShowTo,
  }),
  action({
    says: limit => `the teacher sends the question (${limit})`,
    choice: limits,
    weight: 150,
    can: ({ teacher }) => teacher.control('发送题目'),
    async does({ teacher, world }, limit) {
      teacher.press('发送题目')
      await world.pass(800)
      // The dialog is given time to open first. Even if this limit isn't offered, the send button
      // is still tried below.
      if (teacher.control(limit)) teacher.press(limit)
      await world.pass(300)
      if (teacher.control('发送')) teacher.press('发送')
    },
  }),
  action({
    says: 'the teacher collects the answers',
    weight: 8,
    can: ({ teacher }) => teacher.control('收题'),
    does(lesson) {
      lesson.teacher.press('收题')
      // When these were sent, nobody could know that collecting was near. One sent 1,500 ms ago
      // may or may not have made it, so it is no longer surely in time; one sent 2,000 ms ago
      // keeps its mark.
      for (const one of given(lesson)) if (lesson.world.clock.now() - one.at < margin) one.inTime = false
    },
  }),
  action({
    says: limit => `the teacher gives more time (${limit})`,
    choice: limits,
    weight: 15,
    can: ({ teacher }) => teacher.control('延时'),
    async does({ teacher, world }, limit) {
      teacher.press('延时')
      await world.pass(800)
      if (teacher.control(limit)) teacher.press(limit)
      await world.pass(300)
      if (teacher.control('发送')) teacher.press('发送')
    },
  }),
  action({
    says: 'the teacher looks at the answers',
    weight: 15,
    can: ({ teacher }) => teacher.control('作答情况') && !/result/.test(teacher.route),
    does: ({ teacher }) => teacher.press('作答情况'),
  }),
  action({
    says: 'the teacher closes the page',
    weight: 60,
    can: ({ teacher }) =>
      /result/.test(teacher.route) &&
      teacher.control('关闭', teacher.find('.result-frame, .subjectiveresult')),
    // Searching only inside the answers' frame keeps the press from landing on another close
    // button.
    does: ({ teacher }) => teacher.press('关闭', teacher.find('.result-frame, .subjectiveresult')),
  }),
]
